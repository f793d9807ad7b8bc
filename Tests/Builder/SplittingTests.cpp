#include "CoreButl.h"
#include "CoreEnvf.h"
#include "CoreEnvu.h"
#include "CoreWavs.h"
#include "ReferenceSound.h"
#include "TemporaryFolder.h"

#include <gtest/gtest.h>

namespace {

using Splitting = CoreEnvu::Splitting;

constexpr int rate = 48000;
const auto pool = std::make_shared<CorePool>();

CoreEnvf followerOf(int type)
{
    CoreEnvf follower(pool);
    follower.setvl({.exponent = type, .rate = rate});
    return follower;
}

// Returns the follower's response to a step, with `samples` as its attack or release time.
Samples responseOf(int type, bool falling, long samples, int count)
{
    CoreEnvf follower = followerOf(type);
    follower.setvl(falling ? 0 : samples, 0, falling ? samples : 0, 0, false);
    follower.chrge(falling);
    Samples response(count);
    for (double& level : response) {
        follower.updte(false);
        follower.setfi(falling ? 0 : 1);
        level = follower.getou();
    }
    return response;
}

struct Split {
    Split(const Samples& response, const Splitting& how)
    {
        CoreEnvu::split(pool, response, rate, CoreButl::dCu / rate, how, segments, text);
    }
    CoreArry<CoreEnvu::SPLITLOC> segments;
    CoreAnsx text;
};

}

TEST(Splitting, findsTheTimesThatMadeTheResponse)
{
    for (const int type : {0, 1, 5})
        for (const bool falling : {false, true}) {
            const Split split(responseOf(type, falling, 2400, 48000), {.segments = 3,
                                                                       .bottomMargin = 0.01,
                                                                       .topMargin = 0.001,
                                                                       .exptype = type,
                                                                       .falling = falling,
                                                                       .maximumError = 0.01});
            const auto& middle = split.segments[1];
            EXPECT_TRUE(middle.valid);
            EXPECT_NEAR(middle.target, 0.5045, 1e-12);
            EXPECT_NEAR(middle.utime, 50000, 500) << "type " << type << (falling ? " falling" : " rising");
        }
}

TEST(Splitting, laysItsSegmentsOutBetweenTheMargins)
{
    const Samples silence;
    const struct {
        Splitting how;
        std::vector<double> targets;
    } cases[] = {
        {{.segments = 3, .bottomMargin = 0.01, .topMargin = 0.001, .falling = true}, {0.999, 0.5045, 0.01}},
        {{.segments = 4, .bottomMargin = 0.1, .topMargin = 0.001}, {0.1, 0.399667, 0.699333, 0.999}},
        {{.segments = 1, .bottomMargin = 0.1, .topMargin = 0.001, .falling = true}, {0.1}},
        {{.segments = 1, .bottomMargin = 0.1, .topMargin = 0.001}, {0.999}},
        {{.segments = 0}, {}},
    };
    for (const auto& [how, targets] : cases) {
        const Split split(silence, how);
        ASSERT_EQ(split.segments.size(), targets.size());
        for (size_t i = 0; i < targets.size(); ++i)
            EXPECT_NEAR(split.segments[i].target, targets[i], 1e-6);
        EXPECT_EQ(split.text == "", targets.empty());
    }
}

TEST(Splitting, joinsASegmentThatIsTooShortToTheNext)
{
    Samples response(1000);
    for (int i = 0; i < 1000; ++i)
        response[i] = i < 10 ? 0.5 * i / 10 : 0.5 + i * 0.0005;    // the start is steep
    const Split split(
        response,
        {.segments = 3, .bottomMargin = 0.3, .topMargin = 0.1, .maximumError = 1, .minimumTicks = 20});

    const auto& joined = split.segments[1];
    EXPECT_FALSE(split.segments[0].valid);
    EXPECT_TRUE(joined.valid);
    EXPECT_EQ(joined.tstart, 0);
    EXPECT_EQ(joined.ystart, 0);
    EXPECT_NEAR(joined.duration, joined.iend / 48000.0, 1e-5);
    EXPECT_EQ(split.text.AnsiPos(" - ERROR: "), 1);
    EXPECT_GT(split.text.AnsiPos("\n - !VALID: "), 1);
}

// When the target is out of reach, the search ends early. The report still has to count all trials that the
// limit allows.
TEST(Splitting, reportsAllAllowedTrialsForATargetOutOfReach)
{
    const Split split(Samples(100, 0.5), {.segments = 1, .topMargin = 0.4, .maximumError = 1});
    EXPECT_GT(split.text.AnsiPos(" - it: 5001\n"), 0) << split.text.c_str();
}

TEST(Splitting, findsTheTimesOfGivenStretches)
{
    const struct {
        int type;
        int times[2];
    } cases[] = {{0, {14437, 14479}}, {5, {31708, 31791}}};
    for (const auto& [type, times] : cases) {
        CoreArry<CoreEnvu::SPLITLOC> elements(2);
        elements[0].yend = 0.5;
        elements[1].yend = 0.75;
        elements[0].duration = elements[1].duration = 0.01;
        CoreAnsx log;
        CoreEnvu::split(pool, elements, {.rate = rate, .tonelength = 0.1}, {.exptype = type}, log);
        for (int i = 0; i < 2; ++i) {
            EXPECT_TRUE(elements[i].valid);
            EXPECT_EQ(elements[i].utime, times[i]);
        }
        EXPECT_EQ(elements[1].ystart, elements[0].yend);
        EXPECT_EQ(elements[1].tstart, 0.01);
        if (type == 0) {
            EXPECT_NEAR(elements[0].yend, 0.500247, 1e-6);
            EXPECT_NEAR(elements[1].yend, 0.750109, 1e-6);
        }
    }
}

TEST(Splitting, endsAtTheNearestTimeForALevelOutOfReach)
{
    CoreArry<CoreEnvu::SPLITLOC> element(1);
    element[0].duration = 0.01;
    for (const double target : {std::nan(""), 2.0}) {
        element[0].yend = target;
        CoreAnsx log;
        CoreEnvu::split(pool, element, {.rate = rate}, {.exptype = 0}, log);
        EXPECT_EQ(element[0].utime, 0);
        EXPECT_GT(log.AnsiPos(target == 2 ? " - it: 1\n" : " - it: 0\n"), 0) << log.c_str();
    }
}

TEST(Splitting, readsTheFirstChannelOfAFile)
{
    TemporaryFolder folder;
    const Samples response = responseOf(0, true, 2400, 48000);
    const Samples other(response.size(), 1);
    CoreWvfw::exprt(folder / "response.wav", 2, rate, response.size(), response.data(), other.data(), true);

    const CoreEnvu builder(pool, std::make_shared<CoreFsys>(pool, folder / ""));
    CoreArry<CoreEnvu::SPLITLOC> segments;
    CoreAnsx text;
    const Splitting how{
        .segments = 3, .bottomMargin = 0.01, .topMargin = 0.001, .falling = true, .maximumError = 1};
    builder.split("response.wav", 20, how, segments, text);
    EXPECT_NEAR(segments[1].utime, 48000, 500);    // from the caller's 20 µs per value, not the file's rate
    EXPECT_THROW(builder.split("missing.wav", 20, how, segments, text), CoreAnsx);
}

TEST(Splitting, tellsWhenAFollowerReachesALevel)
{
    CoreEnvf follower(pool);
    const double seconds = CoreEnvu::bisn2(rate, 50000, 0.5, false, follower);
    EXPECT_NEAR(CoreEnvu::bisn3(rate, 50000, static_cast<int>(seconds * 1e6), false, follower), 0.5, 1e-3);
    EXPECT_GT(seconds, 0.001);

    EXPECT_LT(CoreEnvu::bisn2(rate, 100, 0, true, follower), 1) << "never reached";
    EXPECT_LT(CoreEnvu::bisn2(rate, 100, 1, false, follower), 1) << "never reached";
}
