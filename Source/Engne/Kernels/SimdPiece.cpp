// Convolves a whole piece of samples at a time: sums stay in registers until all samples are added. 32-bit
// code has too few registers for that.
#include "Lanes.h"
#include "SimdKernels.h"

#include <algorithm>

namespace {

constexpr int lanes = widestLanes, vectors = lanes > 2 ? 8 : 4;    // vectors of sums kept in registers
constexpr ptrdiff_t longestPart = 64;

// Each step multiplies one tap by a vector of neighbouring samples. So only the loads of samples can cross a
// cache line, and each of them serves all sums. `heard` has the samples with zeros around them.
void addPart(ptrdiff_t taps, ptrdiff_t frames, const double* input, const double* kernel, double* sums)
{
    constexpr int around = lanes - 1, width = vectors * lanes;
    double heard[longestPart + 2 * around] = {};
    std::copy_n(input, frames, heard + around);

    for (ptrdiff_t at = 0; at < taps + frames - 1; at += width) {
        // Prefetches what follows, a cache line at a time.
        for (ptrdiff_t next = at + width; next < at + 2 * width; next += 8) {
            __builtin_prefetch(sums + next);
            __builtin_prefetch(kernel + next);
        }
        Vector<lanes> sum[vectors];
        for (int i = 0; i < vectors; ++i)
            sum[i] = load<lanes>(sums + at + i * lanes);
        for (ptrdiff_t frame = 0; frame < frames + around; ++frame)
            for (int i = 0; i < vectors; ++i)
                sum[i] += load<lanes>(heard + frame) * kernel[at + i * lanes + around - frame];
        for (int i = 0; i < vectors; ++i)
            store<lanes>(sum[i], sums + at + i * lanes);
    }
}
}

void cnvmp(ptrdiff_t taps, ptrdiff_t frames, const double* input, const double* kernel, double* sums)
{
    for (ptrdiff_t done = 0; done < frames; done += longestPart)
        addPart(taps, std::min(longestPart, frames - done), input + done, kernel, sums + done);
}

decltype(cnvmp) asmbridge_cnvmp [[gnu::weak, gnu::alias("cnvmp")]];
