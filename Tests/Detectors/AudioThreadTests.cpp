#include "AllocationCount.h"
#include "CoreDlyx.h"
#include "CoreDynm.h"
#include "CoreEnv_.h"
#include "CoreEnvf.h"
#include "CoreLfo_.h"

#include <gtest/gtest.h>

TEST(AudioThread, allocatesNoMemoryInDetectorsAndOtherUnits)
{
    constexpr int rate = 48000;
    const auto pool = std::make_shared<CorePool>();
    const auto sources = std::make_shared<DataSrce>();
    sources->zero_();
    const auto source = [&](const char* key) { return sources->getsc(key); };

    std::vector<CoreEnvf> followers(
        58, CoreEnvf(pool, sources, {source("EVF1"), source("EAT1"), source("ERT1"), source("ECT1")}));
    for (int type = 0; type < 58; ++type)
        followers[type].setvl({.exponent = type,
                               .rate = rate,
                               .tminrelease = 100,
                               .tmaxrelease = rate,
                               .releasename = "LFO1",
                               .order = 6,
                               .filtername = "ON",
                               .filterfrequency = 100,
                               .filterorder = 8});
    CoreLfo_ lfo(sources, source("LFO1"), source("RATELFO1"));
    lfo.setvl({.maxrate = 2, .ratename = "ON", .phasename = "ON"});
    CoreEnv_ envelope(sources, source("ENV1"));
    envelope.setvl({.activationname = "LFO1", .times = {100, 100, 100, 100}, .levelname = "ON"});
    CoreDynm dynamics(sources, source("DNM1"));
    dynamics.setvl({.inputname = "EVF1", .rationame = "LFO1", .curve = 2, .rangelimit = 40});
    CoreDlyx delayer(pool, sources, source("DELAYER1"));
    delayer.setvl({.delay = 100'000}, rate);
    delayer.setfn("LFO1", "100000", "+a(1ms) range b");

    const long before = allocationCount;
    for (int i = 0; i < 4 * rate; ++i) {
        double left = i % 100 * 0.01, right = left;
        for (CoreEnvf& follower : followers)
            follower.setsi(left, right, 0, 0, false);
        delayer.prcss(left, right);
        if (i % 480 > 0)
            continue;
        lfo.updte(0.01, 120);
        for (CoreEnvf& follower : followers)
            follower.updte(false);
        envelope.updte(480);
        dynamics.updte();
        delayer.updte(rate, 120);
    }
    EXPECT_EQ(allocationCount, before);
}
