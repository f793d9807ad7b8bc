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

// The elements that a mix adds to its target, each with its weight.
template <class Add>
void forEachInput(bool controlled, const VECTORMIXSTRUCT& mix, int count, Add add)
{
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

}

void CoreCnvl::copy1(double* to, const double* from, long n, long offset, bool killSubnormals)
{
    if (n < 1)
        return;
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
    flush(n, element);
}

void CoreCnvl::fade1(long n, Stereo element, long inCount, const double* fadeIn, long outCount,
                     const double* fadeOut)
{
    if (inCount <= 0 && outCount <= 0)
        return;
    for (long i = 0; i < inCount; ++i) {
        element.left[i] *= fadeIn[i];
        element.right[i] *= fadeIn[i];
    }
    if (outCount > 0)
        asmbridge_mkefo(n, outCount, element.left, element.right, fadeOut);
    flush(n, element);
}

void CoreCnvl::vmix1(bool controlled, bool panned, const VECTORMIXSTRUCT& mix, long n, Stereo target,
                     Inputs inputs)
{
    // In pieces that stay in the cache, so that memory is read and written once, whatever is mixed.
    constexpr long piece = 512;
    const bool blendsTwo = controlled && !panned && mix.lowIndex >= 0 && mix.highIndex >= 0;
    for (long at = 0; at < n; at += piece) {
        Stereo part = target + at;
        const long count = std::min(piece, n - at);
        if (blendsTwo) {    // as most do
            for (const auto& [sum, from] : {std::pair(part.left, inputs.left), {part.right, inputs.right}})
                asmbridge_mixr4(count, sum, mix.liquid, from[mix.lowIndex] + inputs.from + at, mix.lowWeight,
                                from[mix.highIndex] + inputs.from + at, mix.highWeight);
            continue;
        }
        asmbridge_mixr1(count, &part.left, &part.right, mix.liquid);
        forEachInput(controlled, mix, inputs.count, [&](int index, double weight) {
            double* left = inputs.left[index] + inputs.from + at;
            double* right = inputs.right[index] + inputs.from + at;
            if (panned)
                asmbridge_mixr3(count, &part.left, &part.right, &left, &right, weight * mix.leftToLeft,
                                weight * mix.leftToRight, weight * mix.rightToRight,
                                weight * mix.rightToLeft);
            else
                asmbridge_mixr2(count, &part.left, &part.right, &left, &right, weight);
        });
        flush(count, part);
    }
}
