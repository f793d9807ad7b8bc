#include "BridgeDrivers.h"
#include "Device.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>

template <class Driver>
class GpuConvolution : public testing::Test {
};
using Drivers = testing::Types<ChannelDriver, RealDriver, ComplexDriver>;
TYPED_TEST_SUITE(GpuConvolution, Drivers);

template <class Driver>
class GpuSum : public testing::Test {
};
using SummingDrivers = testing::Types<RealDriver, ComplexDriver>;
TYPED_TEST_SUITE(GpuSum, SummingDrivers);

static constexpr long block = 1024, taps = 2500;
static const Stereo responses{noise(1, taps), noise(2, taps)};

// Compares every seventh sample with the direct convolution.
static void expectConvolved(const Samples& out, const Samples& in, const Samples& response)
{
    double worst = 0, peak = 0;
    for (long i = 0; i < long(out.size()); i += 7) {
        double sum = 0;
        for (long tap = 0; tap <= std::min<long>(i, response.size() - 1); ++tap)
            sum += response[tap] * in[i - tap];
        peak = std::max(peak, std::abs(sum));
        worst = std::max(worst, std::abs(out[i] - sum));
    }
    EXPECT_LT(worst, 1e-4 * peak);
}

TYPED_TEST(GpuConvolution, equalsTheDirectSum)
{
    constexpr long length = 50 * block;
    Stereo in{noise(3, length), noise(4, length)};
    for (bool oneResponse : {false, true}) {
        Convolution<TypeParam> convolution(responses);
        convolution.oneResponse = oneResponse;
        ASSERT_TRUE(convolution.valid);

        Stereo out{Samples(length), Samples(length)};
        for (long start = 0; start < length; start += block)
            convolution.run(in, out, start);

        EXPECT_FALSE(convolution.load);
        expectConvolved(out[0], in[0], responses[0]);
        expectConvolved(out[1], in[1], responses[oneResponse ? 0 : 1]);
    }
}

TYPED_TEST(GpuConvolution, isSilentOnceClearedUntilTheResponseIsLoadedAgain)
{
    Stereo in{noise(3, block), noise(4, block)}, out = in;
    Convolution<TypeParam> convolution({Samples{1}, Samples{1}});
    convolution.run(in, out, 0);
    EXPECT_NEAR(out[0][5], in[0][5], 1e-5);

    TypeParam::clear(convolution.object);
    convolution.run(in, out, 0);
    EXPECT_NEAR(out[0][5], 0, 1e-5);

    convolution.load = true;
    convolution.run(in, out, 0);
    EXPECT_NEAR(out[1][5], in[1][5], 1e-5);
}

TYPED_TEST(GpuConvolution, isSilentWithAnEmptyResponse)
{
    Stereo in{noise(3, block), noise(4, block)}, out = in;
    Convolution<TypeParam> convolution(Stereo{});
    ASSERT_TRUE(convolution.valid);
    convolution.run(in, out, 0);
    EXPECT_EQ(out[0], Samples(block));
}

TYPED_TEST(GpuConvolution, isSilentWhileTheDeviceFailsAndLoadsItsResponseAgainAfterwards)
{
    Stereo in{noise(3, 3 * block), noise(4, 3 * block)}, out = in;
    Convolution<TypeParam> convolution({Samples{1}, Samples{1}});
    convolution.run(in, out, 0);

    stop_();
    convolution.run(in, out, block);
    ASSERT_EQ(init_(0), 0);
    convolution.run(in, out, 2 * block);

    for (int channel : {0, 1}) {
        EXPECT_TRUE(
            std::all_of(&out[channel][block], &out[channel][2 * block], [](double s) { return s == 0; }));
        EXPECT_NEAR(out[channel][2 * block + 5], in[channel][2 * block + 5], 1e-5);
    }
}

TYPED_TEST(GpuSum, theLastObjectReturnsTheSumOfAllThree)
{
    constexpr long length = 6 * block;
    Stereo in{noise(3, length), noise(4, length)};
    const Samples untouched(length, 7);

    for (short pair : {0, 1}) {
        Stereo alone{Samples(length), Samples(length)}, sum = alone;
        std::array<Stereo, 3> outs{
            Stereo{untouched, untouched}, {untouched, untouched}, {untouched, untouched}};
        std::vector<std::unique_ptr<Convolution<TypeParam>>> lone, summed;
        void* groupSum = nullptr;
        for (short role : {0, 1, 2}) {
            const Stereo own{noise(10 + role, taps), noise(20 + role, taps)};
            lone.push_back(std::make_unique<Convolution<TypeParam>>(own));
            summed.push_back(std::make_unique<Convolution<TypeParam>>(own));
            ASSERT_TRUE(TypeParam::join(summed.back()->object, &groupSum, role,
                                        summed.back()->bins * (2 * pair + 2)));
        }

        for (long start = 0; start < length; start += block)
            for (int i : {0, 1, 2}) {
                lone[i]->run(in, alone, start);
                summed[i]->run(in, outs[i], start, pair);
                for (int channel : {0, 1})
                    for (long at = start; at < start + block; ++at)
                        sum[channel][at] += alone[channel][at];
            }

        for (int channel : {0, 1}) {
            EXPECT_EQ(outs[0][channel], Samples(length));
            EXPECT_EQ(outs[1][channel], untouched);
            for (long i = 0; i < length; ++i)
                ASSERT_NEAR(outs[2][channel][i], sum[channel][i], 1e-3);
        }
    }
}

TYPED_TEST(GpuSum, anObjectThatCannotJoinASumStillPlaysAlone)
{
    Stereo in{noise(3, block), noise(4, block)}, out = in;
    for (short role : {0, 1, 2}) {
        Convolution<TypeParam> convolution({Samples{1}, Samples{1}});
        void* none = nullptr;
        EXPECT_FALSE(TypeParam::join(convolution.object, &none, role, role == 0 ? 1L << 40 : 10000));

        convolution.run(in, out, 0);
        EXPECT_NEAR(out[1][5], in[1][5], 1e-5);
    }
}

TYPED_TEST(GpuSum, aPairOutsideTheSumIsSilent)
{
    Stereo in{noise(3, block), noise(4, block)}, out = in;
    Convolution<TypeParam> opens(responses), ends(responses);
    void* groupSum = nullptr;
    ASSERT_TRUE(TypeParam::join(opens.object, &groupSum, 0, 2 * opens.bins));
    ASSERT_TRUE(TypeParam::join(ends.object, &groupSum, 2, 2 * ends.bins));

    opens.run(in, out, 0, 1);
    ends.run(in, out, 0, 1);
    EXPECT_EQ(out[0], Samples(block));
}
