/*
 * Each benchmark builds an Arrays object with four zeroed buffers and hands besideACopy a lambda
 * with one kernel call, plus the number of arrays of `count` doubles that the call is taken to
 * read and write. besideACopy turns that number into a std::memcpy of equal volume and gives both
 * loops to reportRatio. The lambdas refer to the local Arrays object, which lives until the ratio
 * is reported.
 */
#include "FftInterface.h"
#include "Ratio.h"
#include "SimdInterface.h"

#include <cstring>
#include <vector>

// Compares loops of the FFT and SIMD functions to memory copies that read and write as many bytes in the same
// cache.

namespace {

struct Arrays {
    explicit Arrays(const benchmark::State& state) : count(int(state.range(0)))
    {
        for (double*& array : at) {
            array = static_cast<double*>(aml8u(int(3 * count * sizeof(double))));
            // Zeros stay zeros through sums and products, so repeats on the same buffers can't
            // overflow or drift into denormal numbers, which would change the speed.
            std::fill_n(array, 3 * count, 0.0);
        }
    }
    ~Arrays()
    {
        for (double* array : at)
            afr8u(array);
    }

    template <class Loop>
    void besideACopy(benchmark::State& state, int readsAndWrites, Loop loop) const
    {
        // A count of 1024 gives 1024 turns and 16384 gives 64, so both sizes handle the same total
        // of elements.
        const int times = (1 << 20) / count;
        // Multiplies before halving, because readsAndWrites can be odd. With a count of 1024 and 3
        // accesses, half is 1536 doubles: the copy reads 1536 and writes 1536, together 3 * 1024.
        const size_t half = size_t(count) * readsAndWrites / 2;
        std::vector<double> from(half), to(half);
        reportRatio(
            state,
            [&] {
                for (int i = 0; i < times; ++i)
                    loop();
            },
            [&] {
                for (int i = 0; i < times; ++i) {
                    std::memcpy(to.data(), from.data(), half * sizeof(double));
                    benchmark::ClobberMemory();
                }
            });
    }

    const int count;
    double* at[4];
};

void AddProductOfSpectra(benchmark::State& state)
{
    Arrays a(state);
    a.besideACopy(state, 4, [&] { asmbridge_maaca(a.count, a.at[0], a.at[1], a.at[2]); });
}

void AddProductOfFloatSpectra(benchmark::State& state)
{
    Arrays a(state);
    float* floats[3];
    // Copies the first three pointers, not the numbers behind them.
    std::memcpy(floats, a.at, sizeof(floats));
    a.besideACopy(state, 4, [&] { asmbridge_maacf(a.count, floats[0], floats[1], floats[2]); });
}

void MultiplySpectraInPlace(benchmark::State& state)
{
    Arrays a(state);
    a.besideACopy(state, 3, [&] { ampfi(a.at[0], a.at[1], a.count); });
}

void MixTwoResponses(benchmark::State& state)
{
    Arrays a(state);
    a.besideACopy(state, 6,
                  [&] { asmbridge_mixr3(a.count, &a.at[0], &a.at[1], &a.at[2], &a.at[3], 1, 2, 3, 4); });
}

void ConvolveTwoSamples(benchmark::State& state)
{
    Arrays a(state);
    const double input[2]{};
    double output[2];
    a.besideACopy(state, 4, [&] { asmbridge_cnvm2(input, output, a.at[0], a.at[1], a.count, a.count); });
}

// The shorter arrays fit into the first-level cache, and the longer ones into the second-level cache.
BENCHMARK(AddProductOfSpectra)->Arg(1024)->Arg(16384)->Unit(benchmark::kMicrosecond);
BENCHMARK(AddProductOfFloatSpectra)->Arg(1024)->Arg(16384)->Unit(benchmark::kMicrosecond);
BENCHMARK(MultiplySpectraInPlace)->Arg(1024)->Arg(16384)->Unit(benchmark::kMicrosecond);
BENCHMARK(MixTwoResponses)->Arg(1024)->Arg(16384)->Unit(benchmark::kMicrosecond);
BENCHMARK(ConvolveTwoSamples)->Arg(1024)->Arg(16384)->Unit(benchmark::kMicrosecond);
}
