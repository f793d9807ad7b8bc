// A whole piece of samples at a time: the sums stay in registers until all of it has been added. The 32-bit
// library goes without, as it has too few.
#include "Lanes.h"
#include "SimdKernels.h"

void cnvmp(ptrdiff_t taps, ptrdiff_t frames, const double* input, const double* kernel, double* sums)
{
    constexpr int lanes = widestLanes, vectors = lanes > 2 ? 8 : 4;    // such as leave registers for the rest
    for (ptrdiff_t at = 0; at < taps + frames - 1; at += vectors * lanes) {
        Vector<lanes> sum[vectors];
        for (int i = 0; i < vectors; ++i)
            sum[i] = load<lanes>(sums + at + i * lanes);
        for (ptrdiff_t frame = 0; frame < frames; ++frame)
            for (int i = 0; i < vectors; ++i)
                sum[i] += input[frame] * load<lanes>(kernel + at - frame + i * lanes);
        for (int i = 0; i < vectors; ++i)
            store<lanes>(sum[i], sums + at + i * lanes);
    }
}

decltype(cnvmp) asmbridge_cnvmp [[gnu::weak, gnu::alias("cnvmp")]];
