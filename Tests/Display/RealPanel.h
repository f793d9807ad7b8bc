#pragma once

#include "../Front/SlowProgram.h"
#include "CoreDsif.h"
#include "DeskRig.h"

#include <thread>

// A display on a real engine with programs, both created as an instance creates them.
struct RealPanel {
    explicit RealPanel(ProcessorSetup::Source setup) { start(std::move(setup)); }
    void start(ProcessorSetup::Source setup)
    {
        display.reset();
        engine = std::make_shared<CoreDdst>(
            CorePrcs::Services{.pool = std::make_shared<CorePool>(), .blink = std::make_shared<CoreBlnk>()},
            setup);
        const PanelParts parts{.engine = engine,
                               .skin = makeSkin(),
                               .queue = std::make_shared<CoreDspc>(),
                               .blink = std::make_shared<CoreBlnk>(slowHand),
                               .properties = &instance};
        display = std::make_unique<CoreDsif>(parts, nullptr, true);
    }
    bool reaches(const std::function<bool()>& place)    // runs passes until `place` is true
    {
        const auto looks = [&] {
            const bool isThere = place();
            if (!isThere)
                display->updte(true, false);
            return isThere;
        };
        return soon(looks, std::chrono::seconds(30), std::chrono::milliseconds(1));
    }
    bool starts()    // returns whether the first page opens
    {
        return reaches([&] { return display->getState() == CoreDsif::program; });
    }

    void pass(int count = 1)
    {
        while (count-- > 0)
            display->updte(true, false);
    }
    void click(int x, int y)    // clicks a cell with a pointer that moves by `shaking`
    {
        instance.pointer.leftButton = 1;
        display->queue->addms({.kind = CoreDspc::CoreMslc::click,
                               .value = x,
                               .value2 = y,
                               .value3 = instance.pointer.x,
                               .y = instance.pointer.y});
        pass(2);
        instance.pointer.y -= shaking;
        pass(2);
        instance.pointer.leftButton = 0;
        pass();
    }
    bool click(const std::string& button)    // clicks a button on any row; false if there is none
    {
        for (int row = 0; row < display->dimY; ++row)
            for (int column = 0; column < display->dimX; ++column)
                if (textOf(*display->buffer, 1, column, row, static_cast<int>(button.size())) == button) {
                    click(column, row);
                    return true;
                }
        return false;
    }
    // Goes from the program page to a page that one of the two menu bars names.
    void open(const CoreAnsx& page)
    {
        if (!openInBar(page) && !(click(" EDIT   ") && openInBar(page)))
            ADD_FAILURE() << "no " << page.str();
    }
    bool openInBar(const CoreAnsx& page)    // returns false if the present bar lacks the page
    {
        constexpr int slotWidth = 10;
        for (int slot = 0; slot < CoreMenu::iCvisibleitems; ++slot) {
            CoreAnsx text;
            bool isOther;
            display->curmenu->getvl(slot, text, isOther);
            const bool scrolls = text == CoreMenu::sCrightscroll;
            if (text != page && !scrolls)
                continue;
            if (isOther)
                click(slot * slotWidth, display->dimY - 1);
            if (!scrolls)
                return true;
            slot = -1;
        }
        return false;
    }
    std::vector<CoreAnsx> pagesInBar() const
    {
        std::vector<CoreAnsx> pages;
        CoreMenu bar = *display->curmenu;
        for (int scrolled = 0; scrolled < 10; ++scrolled, bar.scroll(true))
            for (int slot = 0; slot < CoreMenu::iCvisibleitems; ++slot) {
                CoreAnsx text;
                bool isOther;
                bar.getvl(slot, text, isOther);
                if (text != text.UpperCase() || text.Trim() == "")    // a scroll marker or an empty place
                    continue;
                if (std::ranges::find(pages, text) == pages.end())
                    pages.push_back(text);
            }
        return pages;
    }

    static double slowHand()    // returns the time. It advances so fast that no two clicks are a double click
    {
        static std::atomic<int> seconds = 0;
        return ++seconds;
    }

    int shaking = 0;    // pixels that the pointer moves during a click
    ScriptedInstance instance;
    CoreSptr<CoreDdst> engine;
    std::unique_ptr<CoreDsif> display;
};

// A panel with programs that only change the level.
struct GainsPanel : private Gains, RealPanel {
    explicit GainsPanel(const std::string& keys = "<MODE>1</MODE>")
        : RealPanel({.folder = folder / "", .text = setup(keys)})
    {
    }
    void restart() { start({.folder = folder / "", .text = "0"}); }    // starts again with the saved settings
};

// Runs a single page on the panel's display and engine.
struct RealPage {
    RealPage(RealPanel& panel, PageMaker make) : desk(*panel.display), page(make(desk)) { open(); }
    ~RealPage() { desk.selectors.reset(0, false, false, -1); }

    void open()
    {
        desk.redrawAll = false;
        DisplayPass pass{.program = desk.parameterView->getbi(Property::program)};
        page->setUp(pass);
    }
    void press(int x, int y)
    {
        desk.pointerDown = x != 0;
        DisplayPass pass{.x = x, .y = y, .program = desk.parameterView->getbi(Property::program)};
        page->cycle(pass);
        desk.pointerDown = false;
        desk.selectors.unarm();
        if (pass.event == "BTCH") {
            desk.write(pass.command);
            runBatch();
        }
        if (pass.event == "BTCH" || desk.redrawAll)
            open();
    }
    void idle(int passes = 20)
    {
        for (int i = 0; i < passes; ++i)
            press(0, 0);
    }
    void runBatch()
    {
        while (!desk.parameterView->getbb(Property::runStep))
            ;
    }

    DisplayDesk& desk;
    std::unique_ptr<DisplayPage> page;
};
