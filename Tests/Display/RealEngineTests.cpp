#include "../Front/EngineRig.h"
#include "CoreDsif.h"
#include "DeskRig.h"

#include <thread>

namespace {

// A display on an engine with programs, as an instance makes it.
struct RealPanel {
    explicit RealPanel(const std::string& keys = "<MODE>1</MODE>")
    {
        const CorePrcs::Services services{.pool = std::make_shared<CorePool>(),
                                          .blink = std::make_shared<CoreBlnk>()};
        const ProcessorSetup::Source setup{.folder = data.folder / "", .text = data.setup(keys)};
        PanelParts parts{.engine = std::make_shared<CoreDdst>(services, setup),
                         .skin = makeSkin(),
                         .queue = std::make_shared<CoreDspc>(),
                         .blink = std::make_shared<CoreBlnk>(),
                         .properties = &host};
        display = std::make_unique<CoreDsif>(parts, nullptr, true);
    }
    bool reaches(const std::function<bool()>& place)
    {
        for (int waited = 0; waited < 5000 && !place(); ++waited) {
            display->updte(true, false);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return place();
    }

    Gains data;
    ScriptedHost host;
    std::unique_ptr<CoreDsif> display;
};

}    // namespace

TEST(RealEngine, ItBootsAndLoadsByTheDisplayThreads)
{
    RealPanel panel;
    CoreDsif& display = *panel.display;
    EXPECT_TRUE(panel.reaches([&] { return display.getState() == CoreDsif::program; }));
    for (const int program : {2, 1, 3}) {
        display.loadp(program, -1);
        EXPECT_TRUE(panel.reaches([&] { return display.getState() >= CoreDsif::batch; }));
        EXPECT_TRUE(panel.reaches([&] { return display.getState() == CoreDsif::program; }));
        EXPECT_EQ(display.parameterView->getbi(67), program);
    }
}

// The program's controls hold what a selector sends them.
TEST(RealEngine, SelectorsKeepTheirValues)
{
    RealPanel panel;
    CoreDsif& display = *panel.display;
    ASSERT_TRUE(panel.reaches([&] { return display.getState() == CoreDsif::program; }));
    display.selectors.reset(2, true, true, 1);
    for (int i = 0; i < 2; ++i) {
        display.selectors.gettx(i)->defne(0, 0, i, 8, "", true, -1);
        display.selectors.gettx(i)->setrg(1, 600, 6);
        display.selectors.gettx(i)->setun();
    }
    for (const int i : {0, 1, 0}) {
        display.selectors.focus(0, i, false);
        display.selectors.draw_();
        display.selectors.draw_();
        EXPECT_EQ(textOf(*display.buffer, 1, 0, i, 2), "6 ");
        EXPECT_FALSE(display.selectors.gettx(i)->ischg());
    }
    display.selectors.unarm();
    display.parameterView->setbd(190, 1, At(1));
    display.selectors.draw_();
    EXPECT_EQ(display.selectors.gettx(0)->getvl(), 600);
}
