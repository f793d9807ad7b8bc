#include "CoreKrx7.h"
#include "CoreWvfr.h"
#include "ReferenceSound.h"
#include "TemporaryFolder.h"

#include <cmath>
#include <gtest/gtest.h>

namespace {

Samples faded(CoreKrx7& window, int count)
{
    Samples samples(count, 1.0);
    window.appbf(samples.data(), count);
    return samples;
}

TEST(TailFade, fadesTheEndOfAResponseToZero)
{
    CoreKrx7 window(std::make_shared<CorePool>());
    window.init_(10000, 2);
    EXPECT_FALSE(window.setbf(true)) << "no rate yet";
    window.setrt(48000);
    ASSERT_TRUE(window.setbf(true));

    Samples expected(1024, 1.0);
    for (int i = 0; i < 480; ++i)
        expected[544 + i] = std::pow(1 - i / 479.0, 2);
    EXPECT_LT(furthest(faded(window, 1024), expected), 1e-12);
    EXPECT_LT(furthest(faded(window, 100), Samples(&expected[544], &expected[644])), 1e-12) << "its start";

    window.init_(0, 2);
    EXPECT_FALSE(window.setbf(true));
    EXPECT_EQ(faded(window, 1024), Samples(1024, 1.0));
}

TEST(TailFade, writesTheChosenChannelToAFile)
{
    TemporaryFolder folder;
    const auto pool = std::make_shared<CorePool>();
    CoreKrx7 window(pool);
    window.setrt(48000);
    window.initd(folder / "tail.wav", 2);
    const Samples samples = {0.5, -0.25, 0.125};
    window.debug(1, 3, samples.data());
    EXPECT_TRUE(std::filesystem::is_empty(folder.path));
    window.debug(2, 3, samples.data());

    CoreArry<double> written;
    int rate = 0;
    ASSERT_TRUE(CoreWvfr::debgr(folder / "tail.wav", written, rate));
    EXPECT_EQ(rate, 48000);
    EXPECT_EQ(Samples(written.begin(), written.end()), samples);
}
}
