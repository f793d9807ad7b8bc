#include "CoreCfun.h"

#include <gtest/gtest.h>

namespace {

// Four channels with two samples each.
template <class T>
struct Frames {
    T samples[4][2];
    void* channels[4] = {samples[0], samples[1], samples[2], samples[3]};

    std::vector<double> first() const { return {samples[0][0], samples[1][0], samples[2][0], samples[3][0]}; }
};

template <class T>
std::vector<double> routed(const CoreAnsx& key, int channels, CoreCfun::Parameters parameters, bool inPlace,
                           int count)
{
    Frames<T> from{{{1, 9}, {2, 9}, {3, 9}, {4, 9}}};
    Frames<T> to{{{10, 9}, {20, 9}, {30, 9}, {50, 9}}};
    Frames<T>& source = inPlace ? to : from;
    DataCfun().getgf(key)->xtfun({.source = source.channels,
                                  .destination = to.channels,
                                  .frames = 2,
                                  .doublePrecision = sizeof(T) == 8,
                                  .channels = channels,
                                  .parameters = &parameters,
                                  .sourceCount = count,
                                  .destinationCount = count});
    return to.first();
}

}

TEST(ChannelFunctions, moveChannelsInBothPrecisionsAndInPlace)
{
    struct Case {
        const char* key;
        int channels;
        CoreCfun::Parameters parameters;
        std::vector<double> result;
        bool inPlace = false;
        int count = 0;
    };
    const Case cases[] = {
        {"swap", 2, {}, {2, 1, 30, 50}},
        {"swap", 2, {}, {20, 10, 30, 50}, true},
        {"swap", 1, {}, {1, 20, 30, 50}},
        {"Swap", 2, {}, {2, 1, 30, 50}},
        {"from side", 4, {}, {3, 4, 30, 50}},
        {"from side", 3, {}, {3, 3, 30, 50}},
        {"from side", 2, {}, {1, 2, 30, 50}},
        {"to side", 2, {}, {10, 20, 1, 2}},
        {"from side left", 2, {}, {30, 0, 30, 50}},
        {"from side right", 2, {}, {0, 50, 30, 50}},
        {"from side M", 2, {}, {80, 0, 30, 50}},
        {"from side M", 1, {}, {10, 20, 30, 50}},
        {"from side S", 2, {}, {0, -20, 30, 50}},
        {"MS to stereo", 2, {}, {15, -5, 30, 50}},
        {"from side stereo", 2, {}, {3, 4, 30, 50}},
        {"true dummy replacing", 3, {}, {1, 2, 3, 50}},
        {"true dummy sum", 3, {}, {11, 22, 33, 50}},
        {"true dummy sum", 4, {}, {20, 40, 60, 100}, true},
        {"from a copy b into c", 2, {1, 0}, {2, 20, 30, 50}},
        {"from a copy b into c", 2, {3, 0}, {0, 20, 30, 50}},
        {"from a copy b into c", 2, {1, 3}, {10, 20, 30, 50}},
        {"test", 2, {1, 2}, {10, 20, 2, 50}},
        {"fastgain+-", 2, {0, 0, 2}, {0.5, 1, 30, 50}},
        {"fastgain+-", 2, {0, 0, -2}, {2, 4, 30, 50}},
        // A channel that doesn't exist is read as silence, and never written.
        {"from side stereo", 2, {}, {0, 0, 30, 50}, false, 2},
        {"from side M", 2, {}, {0, 0, 30, 50}, false, 2},
        {"MS to stereo", 2, {}, {5, 20, 30, 50}, false, 1},
        {"to side", 2, {}, {10, 20, 30, 50}, false, 2},
        {"test", 2, {-1, 0}, {0, 20, 30, 50}},
        {"test", 2, {0, -1}, {10, 20, 30, 50}},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(routed<double>(c.key, c.channels, c.parameters, c.inPlace, c.count), c.result) << c.key;
        EXPECT_EQ(routed<float>(c.key, c.channels, c.parameters, c.inPlace, c.count), c.result) << c.key;
    }
}

TEST(ChannelFunctions, printLevelsForDebugging)
{
    double samples[4] = {1, 0.5, 0, -1};
    void* channels[4] = {samples, samples + 1, samples + 2, samples + 3};
    testing::internal::CaptureStdout();
    DataCfun().getgf("debug")->xtfun(
        {.source = channels, .destination = channels, .frames = 1, .channels = 2, .destinationCount = 1});
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "DEBUG CHANNELS(2) A(0.000000 -6.020600 -192.640000 -192.640000) "
              "B(0.000000 -192.640000 -192.640000 -192.640000)\n");
}
