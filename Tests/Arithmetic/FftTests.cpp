#include "FftInterface.h"
#include "Library.h"
#include "ReferenceSound.h"

#include <gmock/gmock.h>

#include <climits>
#include <cmath>
#include <complex>
#include <limits>
#include <numbers>
#include <thread>

using namespace testing;
using Number = std::complex<double>;

namespace {

// The functions that the tests call, from any of the FFT libraries.
struct Fft {
    explicit Fft(const std::string& name)
        : library(Library::folderOf(reinterpret_cast<void*>(::aml8u)) / name)
    {
    }

    Library library;
    decltype(&::aml8u) aml8u = library["aml8u"];
    decltype(&::afr8u) afr8u = library["afr8u"];
    decltype(&::afir_) afir_ = library["afir_"];
    decltype(&::afgr_) afgr_ = library["afgr_"];
    decltype(&::affri) affri = library["affri"];
    decltype(&::afrri) afrri = library["afrri"];
    decltype(&::afrsi) afrsi = library["afrsi"];
    decltype(&::affr_) affr_ = library["affr_"];
    decltype(&::afic_) afic_ = library["afic_"];
    decltype(&::affci) affci = library["affci"];
    decltype(&::afrci) afrci = library["afrci"];
    decltype(&::affc_) affc_ = library["affc_"];
    decltype(&::ahir_) ahir_ = library["ahir_"];
    decltype(&::ahxr_) ahxr_ = library["ahxr_"];
    decltype(&::ahfr_) ahfr_ = library["ahfr_"];
    decltype(&::acpfc) acpfc = library["acpfc"];
    decltype(&::ampfi) ampfi = library["ampfi"];
    decltype(&::ampf_) ampf_ = library["ampf_"];
    decltype(&::amfci) amfci = library["amfci"];
    decltype(&::aafi_) aafi_ = library["aafi_"];
    decltype(&::agtnt) agtnt = library["agtnt"];
};

// Returns bin k of the discrete Fourier transform, by the textbook's sum.
Number bin(const std::vector<Number>& values, int k)
{
    Number sum = 0;
    const long count = long(values.size());
    for (long n = 0; n < count; ++n)
        sum += values[n] * std::polar(1.0, -2 * std::numbers::pi * double(n * k % count) / double(count));
    return sum;
}

Number packedBin(const std::vector<double>& packed, int k)
{
    const int half = int(packed.size()) / 2;
    return k == 0 ? packed[0] : k == half ? packed[1] : Number(packed[2 * k], packed[2 * k + 1]);
}

std::vector<std::string> libraries()
{
    std::vector<std::string> names{"libZeph01x64.kernel", "libZeph02x64.kernel", "libZeph04x64.kernel"};
    for (const auto& build : Library::builds())
        names.push_back("libZeph02x64" + build + ".kernel");
    return names;
}
}

class FftLibraries : public TestWithParam<std::string> {
protected:
    const Fft fft{GetParam()};
};

INSTANTIATE_TEST_SUITE_P(All, FftLibraries, ValuesIn(libraries()),
                         [](const auto& info) { return info.param.substr(3, info.param.find('.') - 3); });

TEST_P(FftLibraries, packASpectrumAndScaleAsAsked)
{
    const struct {
        int scaling;
        double forward, inverse;
    } cases[]{{1, 1 / 8., 1}, {2, 1, 1 / 8.}, {4, 1 / std::sqrt(8), 1 / std::sqrt(8)}, {3, 1, 1}, {0, 1, 1}};
    const double spectrum[]{28, -4, -4, 9.656854249492381, -4, 4, -4, 1.656854249492381};
    for (auto [scaling, forward, inverse] : cases) {
        RealFft* spec;
        int workBytes = -1;
        fft.afir_(&spec, 3, scaling, 2);
        fft.afgr_(spec, &workBytes);
        EXPECT_GE(workBytes, 0);

        double data[]{0, 1, 2, 3, 4, 5, 6, 7};
        fft.affri(data, spec, nullptr);
        for (int i = 0; i < 8; ++i)
            EXPECT_NEAR(data[i], spectrum[i] * forward, 1e-14) << "scaling " << scaling << ", place " << i;
        fft.afrri(data, spec, nullptr);
        for (int i = 0; i < 8; ++i)
            EXPECT_NEAR(data[i], i * 8 * forward * inverse, 1e-13)
                << "scaling " << scaling << ", sample " << i;
        fft.affr_(spec);
    }
}

TEST_P(FftLibraries, transformEverySizeLikeTheTextbook)
{
    for (int order = 0; order <= 16; ++order) {
        const int size = 1 << order;
        const auto samples = noise(1, size + 1);
        RealFft* spec;
        fft.afir_(&spec, order, 2, 2);
        auto data = samples;
        double* unaligned = data.data() + 1;
        fft.affri(unaligned, spec, nullptr);

        const std::vector<double> spectrum(unaligned, unaligned + size);
        const std::vector<Number> values(samples.begin() + 1, samples.end());
        for (int k = 0; k <= size / 2; k += std::max(1, size / 32 - 1))
            EXPECT_LT(std::abs(packedBin(spectrum, k) - bin(values, k)), 1e-15 * size)
                << size << ", bin " << k;

        fft.afrri(unaligned, spec, nullptr);
        EXPECT_THAT(data, Pointwise(DoubleNear(1e-14), samples));
        fft.affr_(spec);
    }
}

TEST_P(FftLibraries, transformWithTheFullPrecisionOfDoubles)
{
    constexpr int order = 12, size = 1 << order;
    RealFft* spec;
    fft.afir_(&spec, order, 2, 2);
    const auto samples = noise(1, size);
    auto data = samples;
    fft.affri(data.data(), spec, nullptr);
    fft.affr_(spec);

    double errors = 0, all = 0;
    for (int k = 1; k < size / 2; k += 20) {
        std::complex<long double> bin = 0;
        for (int n = 0; n < size; ++n)
            bin += std::polar<long double>(samples[n],
                                           -2 * std::numbers::pi_v<long double> * (n * k % size) / size);
        errors += double(std::norm(bin - std::complex<long double>(packedBin(data, k))));
        all += double(std::norm(bin));
    }
    EXPECT_LT(std::sqrt(errors / all), 1.3 * std::numeric_limits<double>::epsilon());
}

TEST_P(FftLibraries, transformComplexValuesToo)
{
    for (int order : {0, 1, 2, 3, 6, 9}) {
        const int size = 1 << order;
        const auto re = noise(1, size), im = noise(2, size);
        std::vector<ARCH_TYPE64FC> data;
        std::vector<Number> values;
        for (int i = 0; i < size; ++i) {
            data.push_back({re[i], im[i]});
            values.emplace_back(re[i], im[i]);
        }
        ComplexFft* spec;
        fft.afic_(&spec, order, 2, 2);
        fft.affci(data.data(), spec, nullptr);
        for (int k = 0; k < size; ++k)
            EXPECT_LT(std::abs(Number(data[k].re, data[k].im) - bin(values, k)), 1e-13)
                << size << ", bin " << k;
        fft.afrci(data.data(), spec, nullptr);
        for (int i = 0; i < size; ++i)
            EXPECT_LT(std::abs(Number(data[i].re, data[i].im) - values[i]), 1e-14) << size << ", value " << i;
        fft.affc_(spec);
    }
}

// The product of two spectra has to be the spectrum of the convolved samples. This holds for packed spectra,
// also if the product replaces a factor, and for full ones.
TEST_P(FftLibraries, multiplySpectra)
{
    const int size = 64;
    const auto a = noise(1, size), b = noise(2, size);
    std::vector<double> expected(size);
    for (int n = 0; n < size; ++n)
        for (int k = 0; k < size; ++k)
            expected[n] += a[k] * b[(n - k + size) % size];

    RealFft* spec;
    fft.afir_(&spec, 6, 4, 2);
    auto spectrumA = a, spectrumB = b;
    fft.affri(spectrumA.data(), spec, nullptr);
    fft.affri(spectrumB.data(), spec, nullptr);
    const double scale = std::sqrt(size);

    std::vector<double> apart(size), inPlaceOfA = spectrumA, inPlaceOfB = spectrumB, inside = spectrumB;
    fft.ampf_(spectrumA.data(), spectrumB.data(), apart.data(), size);
    fft.ampf_(inPlaceOfA.data(), spectrumB.data(), inPlaceOfA.data(), size);
    fft.ampf_(spectrumA.data(), inPlaceOfB.data(), inPlaceOfB.data(), size);
    fft.ampfi(spectrumA.data(), inside.data(), size);
    for (auto* product : {&apart, &inPlaceOfA, &inPlaceOfB, &inside}) {
        fft.afrri(product->data(), spec, nullptr);
        for (int n = 0; n < size; ++n)
            EXPECT_NEAR((*product)[n] * scale, expected[n], 1e-13);
    }

    std::vector<ARCH_TYPE64FC> fullA(size), fullB(size);
    fft.acpfc(spectrumA.data(), fullA.data(), size);
    fft.acpfc(spectrumB.data(), fullB.data(), size);
    for (int k = 1; k < size / 2; ++k)
        EXPECT_TRUE(fullA[k].re == fullA[size - k].re && fullA[k].im == -fullA[size - k].im) << k;
    fft.amfci(fullA.data(), fullB.data(), size);
    fft.afrsi(fullB.data(), spec, nullptr);
    for (int n = 0; n < size; ++n)
        EXPECT_NEAR((&fullB[0].re)[n] * scale, expected[n], 1e-13);
    fft.affr_(spec);
}

TEST_P(FftLibraries, treatTheEdgeBinsAsReal)
{
    const double a[]{2, 3};
    double b[]{5, 7};
    fft.ampfi(a, b, 2);
    EXPECT_THAT(b, ElementsAre(10, 21));
    fft.aafi_(a, b, 2);
    fft.aafi_(a, b, 0);
    fft.aafi_(a, b, -1);
    EXPECT_THAT(b, ElementsAre(12, 24));
    ARCH_TYPE64FC full[2];
    fft.acpfc(b, full, 2);
    EXPECT_THAT((std::vector{full[0].re, full[0].im, full[1].re, full[1].im}), ElementsAre(12, 0, 24, 0));
}

TEST_P(FftLibraries, hilbertTransformTurnsACosineIntoASine)
{
    for (int size : {2, 15, 64, 100}) {
        std::vector<float> samples(size);
        for (int i = 0; i < size; ++i)
            samples[i] = 1 + std::cos(2 * std::numbers::pi * 3 * i / size);
        std::vector<ARCH_TYPE32FC> analytic(size);
        Hilbert* spec;
        fft.ahir_(&spec, size, 0);
        fft.ahxr_(analytic.data(), samples.data(), spec);
        fft.ahfr_(spec);
        for (int i = 0; i < size; ++i) {
            EXPECT_EQ(analytic[i].re, samples[i]);
            EXPECT_NEAR(analytic[i].im, std::sin(2 * std::numbers::pi * 3 * i / size), 1e-6)
                << size << ", " << i;
        }
    }
}

TEST_P(FftLibraries, allocateAlignedMemoryThatOtherLibrariesCanFree)
{
    for (int bytes : {0, 1, 1000}) {
        void* memory = fft.aml8u(bytes);
        EXPECT_EQ(reinterpret_cast<uintptr_t>(memory) % 64, 0);
        std::fill_n(static_cast<char*>(memory), bytes, 'x');
        ::afr8u(memory);
    }
    for (int bytes : {INT_MAX, INT_MAX - 71, -1})
        EXPECT_EQ(fft.aml8u(bytes), nullptr) << bytes;
}

TEST(Fft, runsSpecsOfOneSizeInSeveralThreads)
{
    std::vector<std::thread> threads;
    for (unsigned seed = 1; seed <= 4; ++seed)
        threads.emplace_back([seed] {
            const auto samples = noise(seed, 512);
            for (int round = 0; round < 50; ++round) {
                RealFft* spec;
                afir_(&spec, 9, 2, 2);
                auto data = samples;
                affri(data.data(), spec, nullptr);
                afrri(data.data(), spec, nullptr);
                EXPECT_THAT(data, Pointwise(DoubleNear(1e-14), samples));
                affr_(spec);
            }
        });
    for (auto& thread : threads)
        thread.join();
}
