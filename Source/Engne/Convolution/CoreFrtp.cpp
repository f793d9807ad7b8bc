#include "CoreFrtp.h"

#include "CoreFrtt.h"
#include "CoreFrtz.h"
#include "CoreLog_.h"

#include <algorithm>

CoreFrtp::CoreFrtp(const CoreFflc& section, const Setup& setup) : worker(section, setup.workers)
{
    cnfig(section, setup);
    for (auto& stream : streams) {
        worker.addpt(*stream);
        sizes |= stream->size;
    }
}

void CoreFrtp::cnfig(const CoreFflc& section, const Setup& setup)
{
    constexpr long largestPartition = 8192;
    const long largest = std::min(CoreButl::getp2(section.step), largestPartition);
    const bool zeroLatency = setup.zeroLatency && section.zeroLatencyAllowed;
    long smallest = zeroLatency && section.hostBlock < section.step ? CoreButl::getp2(section.hostBlock) : 0;
    CoreLog_::debug(CoreAnsx("Configure Kern7: zerolatency ") + CoreAnsx(int{zeroLatency}) +
                        CoreAnsx(", blockbuffer ") + CoreAnsx(smallest) + CoreAnsx(", dspbuffer ") +
                        CoreAnsx(largest),
                    0, 3);
    if (smallest < CoreFrtz::iCminfftsize || smallest > largest)
        smallest = largest;

    // Every size begins where the one before it ends, at its own partition 1; only the smallest has the
    // start.
    const long growths[] = {largest / smallest, 2, 4};
    const long growth = growths[setup.configuration];
    for (long size = smallest; size < largest; size *= growth)
        streams.push_back(std::make_unique<CoreFrtn>(section.pool, size, size == smallest ? 0 : 1,
                                                     std::min(growth, largest / size)));

    const int first = streams.empty() ? 0 : 1;
    const int end = static_cast<int>((section.secondLength + largest - 1) / largest);
    std::unique_ptr<CoreFrtn> last;
    if (setup.lastStream == noThread)
        last = std::make_unique<CoreFrtn>(section.pool, largest, first, end);
    else
        last = std::make_unique<CoreFrtt>(section.pool, largest, first, end, setup.lastStream == thread);
    worker.setgt(*last);
    streams.push_back(std::move(last));
    longestStep = static_cast<int>(largest);

    streams.insert(streams.begin() + 1, std::make_unique<CoreFrtz>(section.pool, smallest));
}

void CoreFrtp::prcss(const double* input, double* output, int count)
{
    worker.endir();
    std::fill_n(output, count, 0.0);
    const ChainLink linkOfCall = count <= longestStep ? link : ChainLink::alone;
    for (int done = 0; done < count; done += longestStep)
        for (auto& stream : streams)
            stream->prcss(input + done, output + done, std::min(longestStep, count - done), linkOfCall);
}

void CoreFrtp::clear(bool responseToo)
{
    if (responseToo)
        worker.clear();
    for (auto& stream : streams)
        stream->clear(responseToo);
}

CoreFrtp::Bank CoreFrtp::makeBank(const CoreSptr<CorePool>& pool) const
{
    Bank bank;
    for (auto& stream : streams)
        if (bank[stream->size].empty())
            bank[stream->size] = makeBlocks(pool, stream->size, longestStep / stream->size);
    return bank;
}

void CoreFrtp::ycnfg(ChainLink newLink, Bank* bank)
{
    link = newLink;
    for (auto& stream : streams)
        stream->sety_(bank ? &(*bank)[stream->size] : nullptr);
}

const CoreFrts* CoreFrtp::getst(const CoreAnsx& name) const
{
    const auto found = std::ranges::find(streams, name, [](auto& stream) { return stream->getnm(); });
    return found == streams.end() ? nullptr : found->get();
}
