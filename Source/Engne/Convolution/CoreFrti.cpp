/*
 * Brings each new impulse response to the streams by one of two paths. Either setir does all the
 * work and calls the streams itself, or it only notes the pointer; then endir calls copy until the
 * response is complete, Execute convolves it on the thread, and a later endir gives the result to
 * the streams. `progress` goes from none through copying, waiting and prepared back to none, and
 * decides who may touch the buffers.
 */
#include "CoreFrti.h"

#include "CoreDnrm.h"
#include "CoreKrx7.h"
#include "CoreVcsy.h"

#include <algorithm>
#include <utility>

namespace {
constexpr long tapsAFrame = 64;    // response samples to copy for each frame of input
}

CoreFrti::CoreFrti(const CoreFflc& section, iCkern6synctype wanted)
    : CoreTthh(true), pool(section.pool), length(static_cast<int>(section.secondLength)),
      sync(section.syncSlots ? section.sync : SyncRange()), slots(section.syncSlots),
      tailFade(section.tailFade), type(sync.empty() ? inTheCall : wanted)
{
    if (sync.empty())
        return;
    if (tailFade)
        tailFade->setbf(true);

    // Leave room for the response convolved with those of all slots. Otherwise the end of the result would
    // wrap around to its start.
    const long points = CoreButl::getp2((length - 1L) * (sync.count() + 1) + 1);
    // With two slots and responses of 1000 samples, the result has 999 * 3 + 1 = 2998 samples.
    for (auto* buffer : {&synchronised, &slotsResponse})
        buffer->init_(pool, CorePool::doubles, points, "BUFR");
    transform.init_(points);
    if (type != inTheCall)
        Resume();
}

CoreFrti::~CoreFrti()
{
    Terminate();
    // The event ends the thread's wait at once; otherwise it would notice the request to end only
    // after the timeout.
    responseWaits.SetEvent();
    WaitFor();
}

void CoreFrti::addpt(CoreFrts& stream)
{
    auto& target = targets.emplace_back(CorePalc{&stream, {}, {}});
    if (type != transformedOnThread)
        return;
    target.partitions = stream.initp(pool);
    target.transform.init_(2L * stream.size);
}

bool CoreFrti::reads() const
{
    return progress == copying ||
           std::ranges::any_of(targets, [](const CorePalc& target) { return target.stream->reads(); });
}

bool CoreFrti::setir(const double* response, short syncChannel, bool immediate)
{
    const bool leftToThread = type != inTheCall && !first && !immediate;
    // The gate comes last because a successful setnj already claims the version for the next
    // response. For the thread, endir asks it later. The check of reads also protects
    // `synchronised`, from which streams may still be reading the previous result.
    if (progress != none || reads() || (!leftToThread && !gate->setnj()))
        return false;

    if (sync.empty()) {
        for (auto& target : targets)
            target.stream->setir(response, length);
        return true;
    }

    source = response;
    copied = 0;
    channel = syncChannel;
    // Only the pointer is kept, so the samples must stay valid and unchanged until copy has taken
    // them all.
    if (leftToThread) {
        progress = copying;
        return true;
    }

    std::copy_n(response, length, synchronised.begin());
    synchronise();
    first = false;
    for (auto& target : targets)
        target.stream->setir(result(), length);
    return true;
}

void CoreFrti::copy(long samples)
{
    const long count = std::min(samples, length - copied);
    std::copy_n(source + copied, count, synchronised.begin() + copied);
    copied += count;
    if (copied < length)
        return;
    // The state has to change before the signal, as the thread ignores a signal in any other
    // state.
    progress = waiting;
    responseWaits.SetEvent();
}

void CoreFrti::synchronise()
{
    const int points = synchronised.size();
    std::fill(synchronised.begin() + length, synchronised.end(), 0.0);
    bool isSpectrum = false;
    syncOffset = 0;
    for (short slot = sync.begin(); slot <= sync.end(); ++slot) {
        if (!slots->begin(slot))
            continue;
        const bool read = slots->get__(slot, channel, 0, length, points, slotsResponse.data());
        const long offset = slots->getof(slot);
        slots->end__(slot);
        if (!read)
            continue;
        // The response is transformed only once a slot has been read. If none can be read, it
        // stays as samples and needs no inverse transform.
        if (!std::exchange(isSpectrum, true))
            transform.forward(synchronised.data());
        transform.forward(slotsResponse.data());
        ampfi(slotsResponse.data(), synchronised.data(), points);
        syncOffset += offset;
    }
    if (isSpectrum)
        transform.inverse(synchronised.data());
    // Keeps the whole result inside the buffer: with 4096 points and a length of 1000, the offset
    // is at most 3096.
    syncOffset = std::clamp(syncOffset, 0L, long{points} - length);

    if (tailFade) {
        tailFade->debug(channel, length, result());
        tailFade->appbf(result(), length);
    }
}

void CoreFrti::Execute()
{
    CoreDnrm quiet;
    while (!terminated) {
        if (!responseWaits.WaitFor(iCwaitprecision) || progress != waiting)
            continue;
        synchronise();
        for (auto& target : targets)
            if (!target.partitions.empty())
                target.stream->setip(result(), length, target.partitions, target.transform);
        progress = prepared;
        progress.notify_one();
    }
}

void CoreFrti::finish()
{
    if (progress == copying)
        copy(length);
    progress.wait(waiting);
}

void CoreFrti::endir(int frames)
{
    if (progress == copying)
        copy(frames * tapsAFrame);
    if (progress != prepared)
        return;
    // If the gate refuses, `progress` stays `prepared`, and the next call tries again.
    if (!gate->setnj())
        return;
    for (auto& target : targets)
        if (target.partitions.empty())
            target.stream->setir(result(), length);
        else
            target.stream->setir(target.partitions);
    progress = none;
}

void CoreFrti::clear()
{
    if (progress != copying)
        progress.wait(waiting);
    progress = none;
    first = true;
}
