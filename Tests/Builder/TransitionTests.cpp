#include "Transition.h"

#include <cmath>
#include <functional>
#include <gtest/gtest.h>

namespace {

using Gain = std::function<double(double seconds)>;

// Returns the transition of a device whose gain changes with the second burst, 400 periods of the tone after
// the first burst began. The gain depends on the seconds since this change.
Transition releaseOf(const Gain& gain)
{
    CoreEnvu::CoreEnlc tone{.tonetype = CoreEnvu::sine,
                            .rate = 96000,
                            .period = 250,
                            .tonelength = 0.1,
                            .pause = 0.05,
                            .levels = 1,
                            .release = true,
                            .secondlength = 0.3,
                            .holdseries = true,
                            .holdtimes = CoreArry<double>(1)};
    tone.holdtimes[0] = 0.1;
    CoreArry<double> signal;
    CoreEnvu::ctnmn(signal, tone);
    for (int i = tone.samples(0.15); i < std::ssize(signal); ++i)
        signal[i] *= gain(i / 96000.0 - 0.15);
    return {{.response = {signal.begin(), signal.end()}}, {}, tone};
}

Gain recovery(double time)
{
    return [time](double seconds) { return 1 - 0.95 * std::exp(-seconds / time); };
}

}

TEST(Transitions, endWhereTheLevelStopsChanging)
{
    const Transition quick = releaseOf(recovery(0.02));
    EXPECT_EQ(quick.length(), 80);
    EXPECT_EQ(quick.curve().size(), 1600 - 100 - 410u);

    const Transition slow = releaseOf(recovery(0.2));    // still changing 100 periods before the step's end
    EXPECT_EQ(slow.curve().size(), 1600 - 100 - 410 - 100 - 4 * 99 + 1u);
    EXPECT_NEAR(slow.curve().back(), 0, 1e-12);

    const Transition disturbed =
        releaseOf([](double seconds) { return seconds < 0.2 ? recovery(0.02)(seconds) : 0.2; });
    EXPECT_EQ(disturbed.length(), 80);
    EXPECT_NEAR(disturbed.curve().size(), 800 - 10, 1);
}
