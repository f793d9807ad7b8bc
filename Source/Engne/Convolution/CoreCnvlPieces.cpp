#include "CoreCnvl.h"

#include <algorithm>

namespace {

void copy(Stereo to, Stereo from, int count)
{
    for (int channel : {0, 1})
        std::copy_n(from[channel], count, to[channel]);
}

// Multiplies y by a window, which is read backwards from the position, and starts again at `restart` when it
// has ended.
void throughWindow(bool assign, Stereo out, Stereo y, int count, const double* window, long& position,
                   long restart)
{
    long at = std::max(position, restart);
    for (int i = 0; i < count; ++i) {
        for (int channel : {0, 1})
            out[channel][i] = (assign ? 0.0 : out[channel][i]) + window[at] * y[channel][i];
        if (--at < 0 && i + 1 < count)
            at = restart;
    }
    if (!assign)
        position = at;
}

int pieceLength(int hostFrames, int frames)
{
    return frames > 0 ? std::min(frames, hostFrames) : hostFrames;
}

}

// One call of the kernel for each step of the piece; silence without a plan.
void CoreCnvl::run(Stereo in, Stereo y, Stereo response, int count, Meters meters, SyncRange sync)
{
    if (!kernel) {
        for (int channel : {0, 1})
            std::fill_n(y[channel], count, 0.0);
        return;
    }
    const bool measured = !perfr();
    if (measured) {
        meters.processor.setmp(false, 0);
        meters.device.setmp(true, 0);
    }

    call.response = response;
    call.sync = sync;
    call.bankSlot = 0;
    for (long done = 0; done < count; done += section.step, ++call.bankSlot) {
        call.input = in + done;
        call.output = y + done;
        call.frames = std::min<long>(section.step, count - done);
        kernel->process(call);
    }

    if (measured) {
        meters.device.setmp(false, 0);
        meters.processor.setmp(true, 0);
    }
}

void CoreCnvl::cnvlc(Stereo in, Stereo out, Stereo response, Meters meters, SyncRange sync, int frames)
{
    run(in, out, response, frames > 0 ? frames : static_cast<int>(section.step), meters, sync);
}

void CoreCnvl::vltrr(bool first, Stereo in, Stereo out, Stereo response, Stereo work, Stereo y,
                     int hostFrames, Meters meters, SyncRange sync, int frames)
{
    powerTerm(first, first, in, out, response, work, y, pieceLength(hostFrames, frames), meters, sync);
}

void CoreCnvl::vltry(bool restart, bool first, Stereo in, Stereo out, Stereo response, Stereo work, Stereo y,
                     int hostFrames, Meters meters, int frames)
{
    powerTerm(restart || first, first, in, out, response, work, y, pieceLength(hostFrames, frames), meters,
              {});
}

void CoreCnvl::powerTerm(bool restart, bool first, Stereo in, Stereo out, Stereo response, Stereo work,
                         Stereo y, int count, Meters meters, SyncRange sync)
{
    if (restart)
        copy(work, in, count);
    else
        for (int channel : {0, 1})
            for (int i = 0; i < count; ++i)
                work[channel][i] *= in[channel][i];

    run(work, y, response, count, meters, sync);

    if (first)
        copy(out, y, count);
    else
        for (int channel : {0, 1})
            for (int i = 0; i < count; ++i)
                out[channel][i] += y[channel][i];
}

void CoreCnvl::cnvsc(bool assign, Stereo in, Stereo out, Stereo response, Stereo y, const double* window,
                     long& windowPosition, Meters meters, int frames)
{
    const int count = pieceLength(static_cast<int>(section.step), frames);
    run(in, y, response, count, meters, {});
    throughWindow(assign, out, y, count, window, windowPosition, count - 1);
}

void CoreCnvl::cnvsy(bool assign, Stereo in, Stereo out, Stereo response, Stereo inputCopy, Stereo y,
                     const double* window, long& windowPosition, int hostFrames, Meters meters, int frames)
{
    const int count = pieceLength(hostFrames, frames);
    run(in, y, response, count, meters, {});
    throughWindow(assign, out, y, count, window, windowPosition, std::min<long>(count, section.step) - 1);
    if (assign)
        copy(inputCopy, in, count);
}
