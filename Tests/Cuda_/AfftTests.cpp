#include "CoreAfft.h"

#include <complex>
#include <gtest/gtest.h>
#include <random>
#include <vector>

static float2* values(std::vector<std::complex<float>>& vector)
{
    return reinterpret_cast<float2*>(vector.data());
}

// A product of two spectra has to give the circular convolution, in whatever order the bins are.
TEST(StagedFft, multipliedSpectraConvolveEveryVectorOfABatch)
{
    constexpr int batch = 3;
    constexpr std::complex<float> first{0.5f, 2}, second{-1, 0.25f};
    for (int size = 2; size <= 65536; size *= 2) {
        SCOPED_TRACE(size);
        AfftPlan *one, *all;
        ASSERT_TRUE(acpln(&one, size, 1));
        ASSERT_TRUE(acpln(&all, size, batch));

        std::minstd_rand random(size);
        std::uniform_real_distribution<float> amplitude(-1, 1);
        std::vector<std::complex<float>> signal(size * batch), result(size * batch), echoes(size);
        for (auto& value : signal)
            value = {amplitude(random), amplitude(random)};
        echoes[1] += first;
        echoes[size - 1] += second;

        ASSERT_TRUE(aexec(*one, values(echoes), values(echoes), -1, {}));
        ASSERT_TRUE(aexec(*all, values(signal), values(result), -1, {}));
        for (int i = 0; i < size * batch; ++i)
            result[i] *= echoes[i % size] / float(size);
        ASSERT_TRUE(aexec(*all, values(result), values(result), 1, {}));

        float worst = 0;
        for (int i = 0; i < size * batch; ++i) {
            const int vector = i / size * size, place = i % size;
            const auto expected = first * signal[vector + (place + size - 1) % size] +
                                  second * signal[vector + (place + 1) % size];
            worst = std::max(worst, std::abs(result[i] - expected));
        }
        EXPECT_LT(worst, 2e-5f);
        acudp(one);
        acudp(all);
    }
}

TEST(StagedFft, putsTheBinsOfShortVectorsInOrder)
{
    const AfftPlan plans[] = {{64, 1, acfnv, acinv},
                              {256, 1, acfnv, acinv},
                              {256, 1, acf00, aci00},
                              {512, 1, acf01, aci01},
                              {1024, 1, acf02, aci02}};
    for (const AfftPlan& plan : plans) {
        const int size = plan.size;
        std::vector<std::complex<float>> wave(size);
        for (int i = 0; i < size; ++i)
            wave[i] = std::polar(1.0, 2 * M_PI * 5 * i / size);

        ASSERT_TRUE(aexec(plan, values(wave), values(wave), -1, {}));
        for (int i = 0; i < size; ++i)
            EXPECT_NEAR(std::abs(wave[i]), i == 5 ? size : 0, 1e-3) << size;
        ASSERT_TRUE(aexec(plan, values(wave), values(wave), 1, {}));
        EXPECT_NEAR(wave[0].real(), size, 1e-3);
    }
}

TEST(StagedFft, choosesItsFunctionsByTheSize)
{
    struct {
        int size;
        AfftFunction forward, inverse;
    } const cases[] = {{8, acfnv, acinv},
                       {256, acfnv, acinv},
                       {512, acf01, aci01},
                       {16384, acf06, aci06},
                       {32768, acfnv, acinv}};
    for (const auto& [size, forward, inverse] : cases) {
        AfftPlan* plan;
        ASSERT_TRUE(acpln(&plan, size, 1));
        EXPECT_EQ(plan->forward, forward) << size;
        EXPECT_EQ(plan->inverse, inverse) << size;
        acudp(plan);
    }
    for (int size : {-8, 0, 1, 1000}) {
        AfftPlan* plan;
        EXPECT_FALSE(acpln(&plan, size, 1)) << size;
    }
}

TEST(StagedFft, transformsEveryVectorOfABatchThatNeedsSeveralRowsOfBlocks)
{
    constexpr int vectors = 65537;
    AfftPlan* plan;
    ASSERT_TRUE(acpln(&plan, 2, vectors));
    std::vector<std::complex<float>> pairs(2 * vectors);
    pairs.end()[-2] = 1;
    ASSERT_TRUE(aexec(*plan, values(pairs), values(pairs), -1, {}));
    EXPECT_EQ(pairs.back(), 1.0f);
    acudp(plan);
}

TEST(StagedFft, gridsHoldEveryBlock)
{
    struct {
        int blocks;
        unsigned x, y;
    } const cases[] = {{65535, 65535, 1}, {65537, 32769, 2}, {72000, 36000, 2}, {131071, 32768, 4}};
    for (const auto& [blocks, x, y] : cases) {
        EXPECT_EQ(grid2D(blocks).x, x);
        EXPECT_EQ(grid2D(blocks).y, y);
    }
}
