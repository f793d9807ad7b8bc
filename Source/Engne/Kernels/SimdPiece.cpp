// A whole piece of samples at a time: the sums stay in registers until all of it has been added. The 32-bit
// library goes without, as it has too few.
#include "Lanes.h"
#include "SimdKernels.h"

#include <algorithm>

namespace {

constexpr int lanes = widestLanes, vectors = lanes > 2 ? 8 : 4;    // such as leave registers for the rest
constexpr ptrdiff_t longestPart = 64;

// A tap meets as many samples as there are lanes. So only these, which all sums share, are read across the
// lines of the cache; taps and sums never are. Around the samples it is silent.
void addPart(ptrdiff_t taps, ptrdiff_t frames, const double* input, const double* kernel, double* sums)
{
    constexpr int around = lanes - 1, width = vectors * lanes;
    double heard[longestPart + 2 * around] = {};
    std::copy_n(input, frames, heard + around);

    for (ptrdiff_t at = 0; at < taps + frames - 1; at += width) {
        for (ptrdiff_t next = at + width; next < at + 2 * width; next += 8) {    // lines of the cache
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
