/*
 * Does the arithmetic on impulse responses: copying, scaling, fading and mixing. vmix1 cuts the
 * target into short parts. Without panning, mixSide handles each channel by itself; with panning,
 * both channels are mixed together, since each input can feed both outputs. Both ways get their
 * inputs and weights from forEachInput, and both apply `liquid` to the old target just once,
 * before or together with the first input.
 */
#include "CoreButl.h"
#include "CoreCnvl.h"
#include "SimdInterface.h"

#include <algorithm>

namespace {

void flush(long n, Stereo element)
{
    if (n < 1)
        return;
    asmbridge_kllad(n, &element.left);
    asmbridge_kllad(n, &element.right);
}

// Calls `add` with the index and the weight of each element that a mix consists of.
template <class Add>
void forEachInput(bool controlled, const VECTORMIXSTRUCT& mix, int count, Add add)
{
    // Without a control, every index from 0 to count − 1 gets the same gain. With one, at most two
    // elements count, and a negative index is skipped. If both indices are equal, the element is
    // added twice, so that its weights add up.
    if (!controlled) {
        for (int index = 0; index < count; ++index)
            add(index, mix.gain);
        return;
    }
    if (mix.lowIndex >= 0)
        add(mix.lowIndex, mix.lowWeight);
    if (mix.highIndex >= 0)
        add(mix.highIndex, mix.highWeight);
}

// Number of samples that are mixed at a time: few enough to stay in the cache.
constexpr long samplesAtOnce = 512;

// Mixes one channel, two inputs at a time. If the number of inputs is odd, the last one is mixed with
// silence.
void mixSide(bool controlled, const VECTORMIXSTRUCT& mix, long n, double* target, double* const* inputs,
             int count, long from)
{
    // An unused input slot reads from this array, so n may not exceed samplesAtOnce.
    static constexpr double silence[samplesAtOnce] = {};
    struct Part {
        const double* input = silence;
        double weight = 0;
    } parts[2];
    int waiting = 0;
    // Only the first pass scales the old target by `liquid`. Later passes use 1, or they would
    // reduce the inputs that are already mixed in.
    double share = mix.liquid;
    const auto mixWaiting = [&] {
        asmbridge_mixr4(n, target, share, parts[0].input, parts[0].weight, parts[1].input, parts[1].weight);
        parts[0] = parts[1] = {};
        waiting = 0;
        share = 1;
    };
    forEachInput(controlled, mix, count, [&](int index, double weight) {
        // A full pair is mixed only when another input arrives. With three inputs, the third
        // triggers a pass for the first two, and the final call mixes the third with silence.
        if (waiting == 2)
            mixWaiting();
        parts[waiting++] = {inputs[index] + from, weight};
    });
    // This call is needed even if there are no inputs, because it applies `liquid` to the target.
    mixWaiting();
}

}

void CoreCnvl::copy1(double* to, const double* from, long n, long offset, bool killSubnormals)
{
    if (n < 1)
        return;
    // The offset moves only the target; `from` is read from its start.
    to += offset;
    if (from)
        CoreButl::movp0(n, to, from);
    else
        CoreButl::setp0(n, to);
    if (killSubnormals)
        asmbridge_kllad(n, &to);
}

void CoreCnvl::adj_1(Stereo element, long n, double factor)
{
    if (n > 0)
        asmbridge_mixr1(n, &element.left, &element.right, factor);
    // Scaling by a small factor can make samples subnormal, so they are flushed afterwards.
    flush(n, element);
}

void CoreCnvl::fade1(long n, Stereo element, long inCount, const double* fadeIn, long outCount,
                     const double* fadeOut)
{
    if (inCount <= 0 && outCount <= 0)
        return;
    for (int side = 0; side < element.sides(); ++side) {
        double* samples = element[side];
        for (long i = 0; i < inCount; ++i)
            samples[i] *= fadeIn[i];
        // For n = 1000 and outCount = 100, this changes samples 900 to 999. Neither count may
        // exceed n. Where the fades overlap, a sample is multiplied by both.
        for (long i = 0; i < outCount; ++i)
            samples[n - outCount + i] *= fadeOut[i];
        if (n > 0)
            asmbridge_kllad(n, &samples);
    }
}

void CoreCnvl::vmix1(bool controlled, bool panned, const VECTORMIXSTRUCT& mix, long n, Stereo target,
                     Inputs inputs)
{
    // A length of 1200 gives parts of 512, 512 and 176 samples.
    for (long at = 0; at < n; at += samplesAtOnce) {
        Stereo part = target + at;
        const long count = std::min(samplesAtOnce, n - at);
        if (!panned) {
            for (int side = 0; side < part.sides(); ++side)
                mixSide(controlled, mix, count, part[side], side == 0 ? inputs.left : inputs.right,
                        inputs.count, inputs.from + at);
            continue;
        }
        // The old target is scaled before the loop, because the calls in the loop add to it.
        asmbridge_mixr1(count, &part.left, &part.right, mix.liquid);
        forEachInput(controlled, mix, inputs.count, [&](int index, double weight) {
            double* left = inputs.left[index] + inputs.from + at;
            double* right = inputs.right[index] + inputs.from + at;
            // Mind the order of the last two weights: rightToRight comes before rightToLeft.
            asmbridge_mixr3(count, &part.left, &part.right, &left, &right, weight * mix.leftToLeft,
                            weight * mix.leftToRight, weight * mix.rightToRight, weight * mix.rightToLeft);
        });
        flush(count, part);
    }
}
