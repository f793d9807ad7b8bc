/*
 * A Transforms object holds the state of both libraries for one size: a RealFft with its own
 * array, and two FFTW plans bound to a pair of FFTW arrays. The benchmarks wrap one transform of
 * each library with often(), and reportRatio compares the two loops. The size must be a power of
 * two.
 */
#include "FftInterface.h"
#include "Ratio.h"

#include <bit>
#include <fftw3.h>
#include <vector>

// Compares our real transforms, which also pack and scale, to the bare transforms of FFTW.

namespace {

struct Transforms {
    explicit Transforms(const benchmark::State& state) : size(int(state.range(0)))
    {
        // Passes the exponent, not the size: 256 has eight trailing zero bits, so it becomes 8.
        afir_(&spec, std::countr_zero(unsigned(size)), FftScalesInverse, 2);
        forward = fftw_plan_dft_r2c_1d(size, samples, spectrum, FFTW_ESTIMATE);
        inverse = fftw_plan_dft_c2r_1d(size, spectrum, samples, FFTW_ESTIMATE);
        std::fill_n(samples, size, 0.0);
        // The spectrum has size / 2 + 1 complex numbers, which are size + 2 doubles: 258 for a
        // size of 256.
        std::fill_n(&spectrum[0][0], size + 2, 0.0);
    }
    ~Transforms()
    {
        affr_(spec);
        fftw_destroy_plan(forward);
        fftw_destroy_plan(inverse);
        fftw_free(samples);
        fftw_free(spectrum);
    }

    template <class Transform>
    auto often(Transform transform) const
    {
        // Captures `transform` by value, because the parameter is gone when the returned loop
        // runs. One loop covers 2^18 samples: 1024 transforms of size 256, or 8 of size 32768.
        return [=, this] {
            for (int i = 0; i < (1 << 18) / size; ++i)
                transform();
        };
    }

    const int size;
    RealFft* spec;
    std::vector<double> ours = std::vector<double>(size);
    double* samples = fftw_alloc_real(size);
    fftw_complex* spectrum = fftw_alloc_complex(size / 2 + 1);
    fftw_plan forward, inverse;
};

void Forward(benchmark::State& state)
{
    Transforms of(state);
    reportRatio(state, of.often([&] { affri(of.ours.data(), of.spec, nullptr); }),
                of.often([&] { fftw_execute(of.forward); }));
}

void Inverse(benchmark::State& state)
{
    Transforms of(state);
    reportRatio(state, of.often([&] { afrri(of.ours.data(), of.spec, nullptr); }),
                of.often([&] { fftw_execute(of.inverse); }));
}

BENCHMARK(Forward)->RangeMultiplier(2)->Range(256, 32768)->Unit(benchmark::kMicrosecond);
BENCHMARK(Inverse)->RangeMultiplier(2)->Range(256, 32768)->Unit(benchmark::kMicrosecond);
}
