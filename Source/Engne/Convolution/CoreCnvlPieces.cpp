#include "CoreCnvl.h"

#include <algorithm>

namespace {

void copy(Stereo to, Stereo from, int frames)
{
    for (int channel : {0, 1})
        std::copy_n(from[channel], frames, to[channel]);
}

void put(bool assign, Stereo out, Stereo y, int frames)
{
    if (assign)
        copy(out, y, frames);
    else
        for (int channel : {0, 1})
            for (int i = 0; i < frames; ++i)
                out[channel][i] += y[channel][i];
}

// Multiplies samples by the window. Reads the window backwards: from `position` or `restart`, whichever is
// higher, down to 0, and then again from `restart`. Returns the position for the next piece.
long throughWindow(Stereo to, Stereo from, int frames, const double* window, long position, long restart)
{
    long at = std::max(position, restart);
    for (int i = 0; i < frames; ++i) {
        for (int channel : {0, 1})
            to[channel][i] = window[at] * from[channel][i];
        if (--at < 0 && i + 1 < frames)
            at = restart;
    }
    return at;
}

}

void CoreCnvl::run(Stereo in, Stereo y, Stereo response, int frames, Meters meters)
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
    call.callOfPiece = 0;
    const long most = getbe() ? section.longestCall : frames;    // direct algorithms take any length
    for (long done = 0; done < frames; done += most, ++call.callOfPiece) {
        call.input = in + done;
        call.output = y + done;
        call.frames = std::min(most, frames - done);
        kernel->process(call);
    }

    if (getpt()) {
        meters.device.setmp(false, 0);
        meters.processor.setmp(true, 0);
    }
}

void CoreCnvl::cnvlc(Stereo in, Stereo out, Stereo response, int frames, Meters meters)
{
    run(in, out, response, frames, meters);
}

void CoreCnvl::vltry(bool restart, bool first, Stereo in, Stereo out, Stereo response, Stereo work, Stereo y,
                     int frames, Meters meters)
{
    if (restart || first)
        copy(work, in, frames);
    else
        for (int channel : {0, 1})
            for (int i = 0; i < frames; ++i)
                work[channel][i] *= in[channel][i];

    run(work, y, response, frames, meters);
    put(first, out, y, frames);
}

void CoreCnvl::cnvsy(bool assign, Stereo in, Stereo out, Stereo response, Stereo inputCopy, Stereo faded,
                     Stereo y, const double* window, long& windowPosition, int frames, Meters meters)
{
    const long restart = std::min<long>(frames, section.longestCall) - 1;
    const long end = throughWindow(faded, in, frames, window, windowPosition, restart);
    run(faded, y, response, frames, meters);
    put(assign, out, y, frames);
    if (assign)
        copy(inputCopy, in, frames);
    else
        windowPosition = end;
}
