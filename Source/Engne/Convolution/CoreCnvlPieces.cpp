#include "CoreCnvl.h"

#include <algorithm>

namespace {

void copy(Stereo to, Stereo from, int frames)
{
    for (int channel : {0, 1})
        std::copy_n(from[channel], frames, to[channel]);
}

// Multiplies y by a window, which is read backwards from the position, and starts again at `restart` when it
// has ended.
void throughWindow(bool assign, Stereo out, Stereo y, int frames, const double* window, long& position,
                   long restart)
{
    long at = std::max(position, restart);
    for (int i = 0; i < frames; ++i) {
        for (int channel : {0, 1})
            out[channel][i] = (assign ? 0.0 : out[channel][i]) + window[at] * y[channel][i];
        if (--at < 0 && i + 1 < frames)
            at = restart;
    }
    if (!assign)
        position = at;
}

}

// One call of the kernel for each step of the piece; silence without a plan.
void CoreCnvl::run(Stereo in, Stereo y, Stereo response, int frames, Meters meters, SyncRange sync)
{
    if (!kernel) {
        for (int channel : {0, 1})
            std::fill_n(y[channel], frames, 0.0);
        return;
    }
    if (getpt()) {
        meters.processor.setmp(false, 0);
        meters.device.setmp(true, 0);
    }

    call.response = response;
    call.sync = sync;
    call.bankSlot = 0;
    for (long done = 0; done < frames; done += section.step, ++call.bankSlot) {
        call.input = in + done;
        call.output = y + done;
        call.frames = std::min<long>(section.step, frames - done);
        kernel->process(call);
    }

    if (getpt()) {
        meters.device.setmp(false, 0);
        meters.processor.setmp(true, 0);
    }
}

void CoreCnvl::cnvlc(Stereo in, Stereo out, Stereo response, int frames, Meters meters, SyncRange sync)
{
    run(in, out, response, frames, meters, sync);
}

void CoreCnvl::vltrr(bool first, Stereo in, Stereo out, Stereo response, Stereo work, Stereo y, int frames,
                     Meters meters, SyncRange sync)
{
    powerTerm(first, first, in, out, response, work, y, frames, meters, sync);
}

void CoreCnvl::vltry(bool restart, bool first, Stereo in, Stereo out, Stereo response, Stereo work, Stereo y,
                     int frames, Meters meters)
{
    powerTerm(restart || first, first, in, out, response, work, y, frames, meters, {});
}

void CoreCnvl::powerTerm(bool restart, bool first, Stereo in, Stereo out, Stereo response, Stereo work,
                         Stereo y, int frames, Meters meters, SyncRange sync)
{
    if (restart)
        copy(work, in, frames);
    else
        for (int channel : {0, 1})
            for (int i = 0; i < frames; ++i)
                work[channel][i] *= in[channel][i];

    run(work, y, response, frames, meters, sync);

    if (first)
        copy(out, y, frames);
    else
        for (int channel : {0, 1})
            for (int i = 0; i < frames; ++i)
                out[channel][i] += y[channel][i];
}

void CoreCnvl::cnvsy(bool assign, Stereo in, Stereo out, Stereo response, Stereo inputCopy, Stereo y,
                     const double* window, long& windowPosition, int frames, Meters meters)
{
    run(in, y, response, frames, meters, {});
    throughWindow(assign, out, y, frames, window, windowPosition, std::min<long>(frames, section.step) - 1);
    if (assign)
        copy(inputCopy, in, frames);
}
