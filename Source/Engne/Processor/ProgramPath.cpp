#include "ProgramPath.h"
#include "BypassPath.h"

void ProgramPath::glide(long period)
{
    inputControl.aim(gains.slowInput());
    inputTrims.aim(gains.input, period);
}

void ProgramPath::settle()
{
    inputControl.settle(gains.slowInput());
    inputTrims.settle(gains.input);
}

void ProgramPath::takeIn(const HostBlock& part, const BypassPath& bypass)
{
    // Both rings get the same glide, so it begins anew for the second one.
    const auto take = [&, control = inputControl, trims = inputTrims](const StereoRing& to,
                                                                      const StereoRing& from) {
        inputControl = control;
        inputTrims = trims;
        to.copy(rings.newest(), from, rings.next + bypass.delay, part.frames, {1, 1});
        to.forRows(rings.newest(), part.frames, [this](Stereo row, long, long count) {
            inputControl.amplify(row, count);
            inputTrims.amplify(row, count);
        });
    };
    if (hasSideChain(part))
        take(rings.sideChain, bypass.sideChain);
    take(rings.input, bypass.ring);
    rings.raise(rings.newest(), part.frames);
}

bool ProgramPath::hasSideChain(const HostBlock& part) const
{
    return part.inputs.channels > 3 && !rings.sideChain.empty();
}

void ProgramPath::putOut(const HostBlock& part)
{
    if (isSilent())
        part.outputs.silence(part.frames);
    else
        rings.output.forRows(rings.next, part.frames, [&](Stereo row, long at, long count) {
            for (const int channel : {0, 1})
                part.outputs.write(channel, at, count, row[channel]);
        });
    rings.next += part.frames;
}
