// Convolves two samples in one call. It has its own file, as it is compiled for SSE2 in the 32-bit library,
// where the other functions use the x87 unit.
#include "SimdFunctions.h"

void cnvm2(const double* input, double* output, const double* response, double* ring, ptrdiff_t taps,
           ptrdiff_t position)
{
    const double first = input[0], second = input[1];
    double* __restrict window = ring + position;
    double* __restrict mirror = window - taps;

    window[0] = mirror[0] = response[0] * first + window[0];
    for (ptrdiff_t k = 1; k < taps; ++k)
        window[k] = mirror[k] = (response[k] * first + window[k]) + response[k - 1] * second;

    output[0] = window[0];
    output[1] = window[1];
    // The last product of the second sample belongs to window[taps]. Like every sum, it is also written
    // `taps` places earlier.
    window[0] = window[taps] = response[taps - 1] * second;
    window[1] = window[taps + 1] = 0;
}

decltype(cnvm6) cnvm6 [[gnu::alias("cnvm2")]];
decltype(cnvm2) asmbridge_cnvm2 [[gnu::weak, gnu::alias("cnvm2")]];
decltype(cnvm6) asmbridge_cnvm6 [[gnu::weak, gnu::alias("cnvm2")]];
