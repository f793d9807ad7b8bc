/*
 * Compares the routines of several SIMD libraries with plain C++ sums or numbers worked out by
 * hand. The libraries are opened at run time by file name, so that one test program covers builds
 * for different CPUs. A list of names feeds the parameterized fixture, which opens one library and
 * looks up its functions, and the tests call them through typed pointers. The convolution tests
 * keep the state between calls in a ring of partial sums, whose position the caller has to
 * advance.
 */
#include "Library.h"
#include "ReferenceSound.h"
#include "SimdInterface.h"

#include <gmock/gmock.h>

#include <complex>
#include <cstdint>

using namespace testing;

namespace {

// The functions that the tests call, from any of the SIMD libraries.
struct Simd {
    // The linked function only serves to find the folder. The tests then call the library that is
    // opened from there.
    explicit Simd(const std::string& name)
        : library(Library::folderOf(reinterpret_cast<void*>(::asmbridge_test)) / name)
    {
    }

    // Has to stay the first member: the pointers below are initialized in the order of
    // declaration, by lookups in this library. It also keeps the library open for as long as they
    // are in use.
    Library library;
    // The type comes from the linked declaration, and the address from the opened library by name.
    // Nothing compares the two, so a changed signature has to change in both.
    decltype(&::asmbridge_issm2) issm2 = library["asmbridge_issm2"];
    decltype(&::asmbridge_cnvs1) cnvs1 = library["asmbridge_cnvs1"], cnvs5 = library["asmbridge_cnvs5"];
    decltype(&::asmbridge_cnvm2) cnvm2 = library["asmbridge_cnvm2"], cnvm6 = library["asmbridge_cnvm6"];
    decltype(&::asmbridge_cnvm4) cnvm4 = library["asmbridge_cnvm4"];
    decltype(&::asmbridge_maacf) maacf = library["asmbridge_maacf"];
    decltype(&::asmbridge_maaca) maaca = library["asmbridge_maaca"];
    decltype(&::asmbridge_mixr1) mixr1 = library["asmbridge_mixr1"];
    decltype(&::asmbridge_mixr2) mixr2 = library["asmbridge_mixr2"];
    decltype(&::asmbridge_mixr3) mixr3 = library["asmbridge_mixr3"];
    decltype(&::asmbridge_mixr4) mixr4 = library["asmbridge_mixr4"];
    decltype(&::asmbridge_mkefo) mkefo = library["asmbridge_mkefo"];
    decltype(&::asmbridge_kllad) kllad = library["asmbridge_kllad"];
};

// Returns the convolution of a whole signal with a response, by the textbook's sum.
std::vector<double> convolved(const std::vector<double>& signal, const std::vector<double>& response)
{
    // The result is as long as the signal, so the response's tail is cut off, and samples before
    // the start count as zero. For the signal 1, 10 and the response 1, 2, 3, 4 the sums are 1 and
    // 1 * 10 + 2 * 1 = 12.
    std::vector<double> sum(signal.size());
    for (size_t n = 0; n < signal.size(); ++n)
        for (size_t k = 0; k < response.size() && k <= n; ++k)
            sum[n] += response[k] * signal[n - k];
    return sum;
}

// A ring buffer as callers use it: `position` goes from `taps` to twice `taps`, and starts over.
struct Ring {
    // Three times `taps` is enough, because the position stays below twice `taps` and a call
    // reaches up to `taps` values past it.
    explicit Ring(int taps) : taps(taps), position(taps), sums(3 * taps) {}
    void advance(int samples)
    {
        // The position starts over only if it hits twice `taps` exactly, so `taps` has to be a
        // multiple of `samples`.
        position += samples;
        if (position == 2 * taps)
            position = taps;
    }

    const int taps;
    ptrdiff_t position;
    std::vector<double> sums;
};

std::vector<std::string> libraries()
{
#ifdef __i386__
    return {"libQuor00x86.so"};
#else
    // These three are tested on any CPU, and the builds for special instructions only where the
    // CPU supports them.
    std::vector<std::string> names{"libQuor00x64.kernel", "libQuor01x64.kernel", "libQuor01x64b0.kernel"};
    for (const auto& build : Library::builds())
        names.push_back("libQuor01x64" + build + ".kernel");
    return names;
#endif
}
}

class SimdLibraries : public TestWithParam<std::string> {
protected:
    // GoogleTest creates a new fixture for each test, so each one opens the library anew.
    const Simd simd{GetParam()};
};

// Test names can't contain a dot, so this cuts off "lib" and the extension:
// "libQuor01x64m7.kernel" becomes "Quor01x64m7".
INSTANTIATE_TEST_SUITE_P(All, SimdLibraries, ValuesIn(libraries()),
                         [](const auto& info) { return info.param.substr(3, info.param.find('.') - 3); });

TEST_P(SimdLibraries, convolveSampleBySample)
{
    EXPECT_TRUE(simd.issm2());
    for (int taps : {1, 2, 7, 32}) {
        const auto responseLeft = noise(1, taps), responseRight = noise(2, taps);
        const auto left = noise(3, 100), right = noise(4, 100);
        for (auto convolve : {simd.cnvs1, simd.cnvs5}) {
            // The sums carry over from sample to sample, so each function needs rings that start
            // with zeros.
            Ring ringLeft(taps), ringRight(taps);
            std::vector<double> outputLeft(100), outputRight(100);
            for (int n = 0; n < 100; ++n) {
                // Both channels share the position of the left ring, which is why the right one is
                // never advanced.
                convolve(&left[n], &right[n], &outputLeft[n], &outputRight[n], responseLeft.data(),
                         responseRight.data(), ringLeft.sums.data(), ringRight.sums.data(), taps,
                         ringLeft.position, nullptr);
                ringLeft.advance(1);
            }
            EXPECT_THAT(outputLeft, Pointwise(DoubleNear(1e-14), convolved(left, responseLeft))) << taps;
            EXPECT_THAT(outputRight, Pointwise(DoubleNear(1e-14), convolved(right, responseRight))) << taps;
        }

        Ring ring(taps);
        std::vector<double> output(100);
        for (int n = 0; n < 100; ++n) {
            // This function only adds to the sums. The caller takes the finished sum at the
            // position and clears it together with its copy `taps` values later. Otherwise the old
            // sum would be added again when the position comes round.
            simd.cnvm4(taps, ring.position, &left[n], responseLeft.data(), ring.sums.data());
            output[n] = ring.sums[ring.position];
            ring.sums[ring.position] = ring.sums[ring.position + taps] = 0;
            ring.advance(1);
        }
        EXPECT_THAT(output, Pointwise(DoubleNear(1e-14), convolved(left, responseLeft))) << taps;
    }
}

TEST_P(SimdLibraries, convolveTwoSamplesAtATime)
{
    for (auto convolve : {simd.cnvm2, simd.cnvm6}) {
        const double response[]{1, 2, 3, 4}, input[]{1, 10};
        double ring[12]{}, output[2];
        convolve(input, output, response, ring, 4, 4);
        EXPECT_THAT(output, ElementsAre(1, 12));
        // The whole convolution is 1, 12, 23, 34, 40, and the first two values went to the output.
        // The next call, at position 6, finds 23 and 34. Then the position starts over at 4, where
        // a copy of the 40 from index 8 waits.
        EXPECT_THAT(ring, ElementsAre(1, 12, 23, 34, 40, 0, 23, 34, 40, 0, 0, 0));

        // The lengths are even, as steps of two samples would otherwise miss the end of the ring.
        for (int taps : {2, 6, 64}) {
            const auto longResponse = noise(1, taps), signal = noise(2, 200);
            Ring sums(taps);
            std::vector<double> result(200);
            for (int n = 0; n < 200; n += 2) {
                convolve(&signal[n], &result[n], longResponse.data(), sums.sums.data(), taps, sums.position);
                sums.advance(2);
            }
            EXPECT_THAT(result, Pointwise(DoubleNear(1e-14), convolved(signal, longResponse))) << taps;
        }
    }
}

#ifndef __i386__
TEST_P(SimdLibraries, convolvePieceByPiece)
{
    const decltype(&::asmbridge_cnvmp) convolve = simd.library["asmbridge_cnvmp"];
    for (const auto& [taps, frames] : {std::pair(1, 1), {1, 50}, {480, 48}, {449, 64}, {70, 7}, {90, 150}}) {
        const auto response = noise(1, taps), signal = noise(2, frames), before = noise(3, taps + frames - 1);
        // The zeros in front of the response are needed because the last input sample reaches back
        // `frames` - 1 values before its start.
        std::vector<double> padded(frames - 1), sums = before, expected = signal;
        padded.insert(padded.end(), response.begin(), response.end());
        // Rounds the length of the result, `taps` + `frames` - 1, up to a multiple of 64. For 480
        // and 48 these are 527 values, which become 576, while 449 and 64 give exactly 512.
        padded.resize(frames - 1 + (taps + frames + 62) / 64 * 64);
        sums.resize((taps + frames + 62) / 64 * 64);
        convolve(taps, frames, signal.data(), padded.data() + frames - 1, sums.data());

        // Zeros after the signal make room for the tail, which the sum would otherwise cut off.
        expected.resize(before.size());
        expected = convolved(expected, response);
        for (size_t i = 0; i < before.size(); ++i)
            expected[i] += before[i];
        // The rounded-up rest has to stay zero.
        expected.resize(sums.size());
        EXPECT_THAT(sums, Pointwise(DoubleNear(1e-14), expected)) << taps << ", " << frames;
    }
}
#endif

TEST_P(SimdLibraries, addProductsOfSpectra)
{
    // The 74 values aren't a multiple of 4, 8 or 16, so vectors of these sizes leave a remainder.
    const int count = 37;
    const auto a = noise(1, 2 * count), b = noise(2, 2 * count), before = noise(3, 2 * count);
    const std::vector<float> floatsA(a.begin(), a.end()), floatsB(b.begin(), b.end());
    std::vector<float> floats(before.begin(), before.end());
    auto doubles = before;
    simd.maacf(count, floatsA.data(), floatsB.data(), floats.data());
    // The count is in single values here, but in complex numbers in the call above.
    simd.maaca(2 * count, a.data(), b.data(), doubles.data());

    for (int i = 0; i < 2 * count; i += 2) {
        using Number = std::complex<double>;
        const auto sum = Number(before[i], before[i + 1]) + Number(a[i], a[i + 1]) * Number(b[i], b[i + 1]);
        EXPECT_LT(std::abs(Number(floats[i], floats[i + 1]) - sum), 1e-6) << i;
        // The function for doubles multiplies the first pair as two separate real numbers, as in a
        // packed spectrum of a real signal. The function for floats treats it as a complex number
        // like the others.
        if (i > 0)
            EXPECT_LT(std::abs(Number(doubles[i], doubles[i + 1]) - sum), 1e-15) << i;
        else
            EXPECT_THAT((std::vector{doubles[0], doubles[1]}),
                        ElementsAre(DoubleEq(before[0] + a[0] * b[0]), DoubleEq(before[1] + a[1] * b[1])));
    }
}

TEST_P(SimdLibraries, mixAndFadeResponses)
{
    // The fifth column lies beyond the count of 4, and shows that nothing is written past the end.
    double arrays[4][5]{{1, 2, 3, 4, 5}, {10, 20, 30, 40, 50}, {1, 1, 1, 1, 1}, {2, 2, 2, 2, 2}};
    double *a = arrays[0], *b = arrays[1], *c = arrays[2], *d = arrays[3];

    simd.mixr1(4, &a, &b, 2);
    EXPECT_THAT(arrays[0], ElementsAre(2, 4, 6, 8, 5));
    EXPECT_THAT(arrays[1], ElementsAre(20, 40, 60, 80, 50));
    simd.mixr2(4, &a, &b, &c, &d, 10);
    // Adds c and d, each times 10: 2 + 1 * 10 = 12 and 20 + 2 * 10 = 40.
    EXPECT_THAT(arrays[0], ElementsAre(12, 14, 16, 18, 5));
    EXPECT_THAT(arrays[1], ElementsAre(40, 60, 80, 100, 50));
    simd.mixr3(4, &a, &b, &c, &d, 1, 100, 1000, 10);    // gains: c to a, c to b, d to b, d to a
    // 12 + 1 * 1 + 2 * 10 = 33, and for b 40 + 1 * 100 + 2 * 1000 = 2140.
    EXPECT_THAT(arrays[0], ElementsAre(33, 35, 37, 39, 5));
    EXPECT_THAT(arrays[1], ElementsAre(2140, 2160, 2180, 2200, 50));

    double sum[]{4, 1e-310, 1};
    const double first[]{1, 0, 2}, second[]{2, 0, 8};
    simd.mixr4(3, sum, 0.5, first, 2, second, -0.5);
    // Each gain belongs to the array before it: 4 * 0.5 + 1 * 2 - 2 * 0.5 = 3. The subnormal
    // 1e-310 has to become an exact zero.
    EXPECT_THAT(sum, ElementsAre(3, 0, 0.5));

    const double gains[]{0.5, 0};
    // Fades the last two of five values by the two gains, in both arrays.
    simd.mkefo(5, 2, c, d, gains);
    EXPECT_THAT(arrays[2], ElementsAre(1, 1, 1, 0.5, 0));
    EXPECT_THAT(arrays[3], ElementsAre(2, 2, 2, 1, 0));
}

TEST_P(SimdLibraries, clearSubnormalValuesOnly)
{
    // These are: -0, the smallest and the largest subnormal, the smallest normal, infinity, a signalling NaN.
    // The last value lies beyond the count, and has to stay.
    uint64_t values[]{0x8000000000000000, 1, 0x800FFFFFFFFFFFFF, 0x0010000000000000, 0x7FF0000000000000,
                      0x7FF0000000000001, 1};
    // The values are compared as integers, because -0 equals 0 as a double, and a NaN doesn't even
    // equal itself.
    double* array = reinterpret_cast<double*>(values);
    simd.kllad(6, &array);
    EXPECT_THAT(values, ElementsAre(0, 0, 0, 0x0010000000000000, 0x7FF0000000000000, 0x7FF0000000000001, 1));
}

#ifdef __i386__
extern "C" double cpucd();

// The dispatcher of the 64-bit builds doesn't implement these functions.
TEST(Simd, incrementsCountersAndReadsTheClock)
{
    int counter = 5;
    EXPECT_EQ(asmbridge_ininc(&counter), 6);
    EXPECT_EQ(counter, 6);
    EXPECT_EQ(asmbridge_indec(&counter), 5);
    EXPECT_EQ(counter, 5);

    // Two calls in a row have to differ, so the clock must be finer than the time that a call
    // takes.
    const double before = cpucd();
    EXPECT_GT(cpucd(), before);
}
#endif
