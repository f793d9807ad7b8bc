/*
 * Runs pieces of sound through the kernel. cnvlc, vltry and cnvsy differ in how they prepare the
 * input and whether they overwrite or add to the output, but all convolve in `run`, which cuts the
 * piece into calls that suit the algorithm. vltry and cnvsy let `run` write to a scratch buffer
 * first, so that `put` can add the result to what the output already holds.
 */
#include "CoreCnvl.h"

#include <algorithm>

namespace {

void copy(Stereo to, Stereo from, int frames)
{
    for (int channel : {0, 1})
        std::copy_n(from[channel], frames, to[channel]);
}

void put(bool assign, Stereo out, Stereo answer, int frames)
{
    if (assign)
        copy(out, answer, frames);
    else
        for (int channel : {0, 1})
            for (int i = 0; i < frames; ++i)
                out[channel][i] += answer[channel][i];
}

// Multiplies samples by the window. Reads the window backwards: from `position` or `restart`, whichever is
// higher, down to 0, and then again from `restart`. Returns the position for the next piece.
long throughWindow(Stereo to, Stereo from, int frames, const double* window, long position, long restart)
{
    // With a restart of 63 and a position of 255, pieces of 64 samples read 255 to 192, then 191
    // to 128, and so on down to 0.
    long at = std::max(position, restart);
    for (int i = 0; i < frames; ++i) {
        for (int channel : {0, 1})
            to[channel][i] = window[at] * from[channel][i];
        // If the window ends exactly with the piece, the position stays −1, and the maximum above
        // lifts it to `restart` in the next piece.
        if (--at < 0 && i + 1 < frames)
            at = restart;
    }
    return at;
}

}

// Convolves `in`, which replaces the piece's own input, and writes the result to `answer`.
void CoreCnvl::run(Stereo in, Stereo answer, const Piece& piece)
{
    const int frames = piece.frames;
    // Without a kernel, the answer must still be filled, because the callers copy or add it.
    if (!kernel) {
        for (int channel : {0, 1})
            std::fill_n(answer[channel], frames, 0.0);
        return;
    }
    if (getpt()) {
        piece.meters.processor.setmp(false, 0);
        piece.meters.device.setmp(true, 0);
    }

    call.response = piece.response;
    call.callOfPiece = 0;
    // With a longestCall of 256, a block algorithm gets 1000 frames as 256, 256, 256 and 232, and
    // callOfPiece counts from 0 to 3. A direct algorithm gets them in one call.
    const long most = getbe() ? section.longestCall : frames;    // direct algorithms take any length
    for (long done = 0; done < frames; done += most, ++call.callOfPiece) {
        call.input = in + done;
        call.output = answer + done;
        call.frames = std::min(most, frames - done);
        kernel->process(call);
    }

    if (getpt()) {
        piece.meters.device.setmp(false, 0);
        piece.meters.processor.setmp(true, 0);
    }
}

void CoreCnvl::cnvlc(const Piece& piece)
{
    run(piece.in, piece.out, piece);
}

void CoreCnvl::vltry(bool restart, bool first, const Piece& piece, PowerBuffers buffers)
{
    const auto [power, answer] = buffers;
    // `power` must survive until the next call of the series. An input sample of 0.5 gives 0.5,
    // then 0.25, then 0.125.
    if (restart || first)
        copy(power, piece.in, piece.frames);
    else
        for (int channel : {0, 1})
            for (int i = 0; i < piece.frames; ++i)
                power[channel][i] *= piece.in[channel][i];

    run(power, answer, piece);
    put(first, piece.out, answer, piece.frames);
}

void CoreCnvl::cnvsy(bool assign, const Piece& piece, FadeBuffers buffers, const double* window,
                     long& windowPosition)
{
    const auto [inputCopy, faded, answer] = buffers;
    // The window restarts at the length of one kernel call, or of the whole piece if that is
    // shorter.
    const long restart = std::min<long>(piece.frames, section.longestCall) - 1;
    const long end = throughWindow(faded, piece.in, piece.frames, window, windowPosition, restart);
    run(faded, answer, piece);
    put(assign, piece.out, answer, piece.frames);
    if (assign)
        copy(inputCopy, piece.in, piece.frames);
    else
        windowPosition = end;
}
