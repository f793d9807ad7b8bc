// Convolves many samples in one call. The output sums stay in registers while up to 64 samples are added. The
// 32-bit library lacks this function, as 32-bit code has too few registers.
#include "Lanes.h"
#include "SimdFunctions.h"

#include <algorithm>

namespace {

constexpr int lanes = widestLanes, vectors = lanes > 2 ? 8 : 4;    // `vectors`: number of sum registers
constexpr ptrdiff_t longestPart = 64;

// Multiplies vectors of successive samples by single taps. Loads across cache lines are slow, so each loaded
// vector contributes to all sums in registers before the next is loaded. `heard` is the input with zeros
// before and after it.
void addPart(ptrdiff_t taps, ptrdiff_t frames, const double* input, const double* response, double* sums)
{
    constexpr int around = lanes - 1, width = vectors * lanes;
    double heard[longestPart + 2 * around] = {};
    std::copy_n(input, frames, heard + around);

    for (ptrdiff_t at = 0; at < taps + frames - 1; at += width) {
        for (ptrdiff_t next = at + width; next < at + 2 * width; next += 8) {
            __builtin_prefetch(sums + next);
            __builtin_prefetch(response + next);
        }
        Vector<lanes> sum[vectors];
        for (int i = 0; i < vectors; ++i)
            sum[i] = load<lanes>(sums + at + i * lanes);
        for (ptrdiff_t frame = 0; frame < frames + around; ++frame)
            for (int i = 0; i < vectors; ++i)
                sum[i] += load<lanes>(heard + frame) * response[at + i * lanes + around - frame];
        for (int i = 0; i < vectors; ++i)
            store<lanes>(sum[i], sums + at + i * lanes);
    }
}
}

void cnvmp(ptrdiff_t taps, ptrdiff_t frames, const double* input, const double* response, double* sums)
{
    for (ptrdiff_t done = 0; done < frames; done += longestPart)
        addPart(taps, std::min(longestPart, frames - done), input + done, response, sums + done);
}

decltype(cnvmp) asmbridge_cnvmp [[gnu::weak, gnu::alias("cnvmp")]];
