#include "AllocationCount.h"
#include "CoreAria.h"
#include "CoreBfun.h"
#include "CoreCfun.h"
#include "CoreConn.h"
#include "CoreFun_.h"
#include "CoreIfce.h"
#include "CorePfun.h"
#include "CoreRfun.h"

#include <gtest/gtest.h>

TEST(AudioThread, unitsAllocateNoMemoryWhileTheyRun)
{
    const auto sources = std::make_shared<DataSrce>();
    const auto slots = std::make_shared<CoreVcsy>(std::make_shared<CorePool>(), 4);
    const auto moving = sources->getsc("MIX1");
    const double values[] = {0.01, 0.2, 0.3};

    CoreFun_ function("FUN1", sources);
    function.setvl("MIX1", "MIX1", "gainpad+", false);
    CoreRfun raw("RAWFUN1", sources);
    raw.setvl("MIX1", "MIX1", "", "", "RMULTI", 48000, false);
    raw.setvl(0, values);
    CoreBfun blender(sources);
    blender.setvl("MIX1", "MIX1", "spread");
    CorePfun clipper(sources);
    clipper.setvl({.threshold = "-0.9", .range = "MIX1", .a = "MIX1", .functionKey = "fastzoverod"});
    CoreAria block(sources);
    block.setct(2, "MIX1");
    CoreConn writer(sources, slots), reader(sources, slots);
    writer.setvl(0, "MIX1", "");
    reader.setvl(0, "0", "PRM1");
    CoreIfce control({.source = moving, .blink = std::make_shared<CoreBlnk>()});
    control.setiv(true);
    const CoreCfun* route = DataCfun().getgf("swap");
    double left[4] = {1, 1, 1, 1}, right[4] = {1, 1, 1, 1};
    void* channels[] = {left, right};

    const long before = allocationCount;
    for (int period = 0; period < 10; ++period) {
        control.setvl(period / 10.0, true);
        function.updte();
        raw.updte();
        writer.updte();
        reader.updte();
        blender.updte();
        clipper.updte();
        block.updte();
        route->xtfun({.source = channels, .destination = channels, .frames = 4, .channels = 2});
        blender.prcss(left, right, 4);
        clipper.prcss(left, 4);
    }
    EXPECT_EQ(allocationCount, before);
}
