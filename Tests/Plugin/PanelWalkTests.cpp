#include "HostedEffect.h"
#include "VirtualScreen.h"
#include "Walk.h"

#include <array>
#include <set>

// A random walk (Walk.h) of the mouse on the panel, with two monitors and a host that hides, closes and moves
// its window at any time. The plug-in must report to the host only what the mouse changes, and the begin and
// end of each change exactly once.

namespace {

using namespace std::chrono_literals;
using Area = VirtualScreen::Area;

class HandOnPanel {
public:
    HandOnPanel()
    {
        for (const Area& each : monitors)
            EXPECT_TRUE(screen.addMonitor(each));
        host.switchOn(true);
        host.call(EffectCall::setProgram, 0, host.programCalled("Plate"));
        opens();
        EXPECT_TRUE(worksOn(host));    // until the host has the program's controls
        host.takeTold();
    }
    ~HandOnPanel() { closes(); }

    std::string surprise()
    {
        const auto isQuiet = [&] {
            std::this_thread::sleep_for(50ms);    // the wheel reports the end of its change late
            return !listens() && taken.empty();
        };
        if (holds)
            listens();
        else if (!soon(isQuiet, 5s))
            isSurprisedBy("a control that moves or is held by nobody");
        return surprised;
    }

    static const std::array<Walk<HandOnPanel>::Deed, 12> deeds;

private:
    static constexpr std::array<Area, 2> monitors = {{{0, 0, 640, 800}, {640, 150, 1280, 800}}};

    void isSurprisedBy(const char* what)
    {
        if (surprised.empty())
            surprised = std::string("He sees ") + what;
    }
    bool listens()    // reads the plug-in's new reports to the host; returns whether there were any
    {
        const auto told = host.takeTold();
        for (const auto& [call, parameter, value] : told)
            if ((call == HostCall::beginEdit && !taken.insert(parameter).second) ||
                (call == HostCall::endEdit && !taken.erase(parameter)))
                isSurprisedBy("a control that is taken or left twice");
        return !told.empty();
    }

    void opens()
    {
        if (std::exchange(open, true))
            return;
        host.call(EffectCall::editorOpen, 0, 0, screen.hostWindow());
        EXPECT_TRUE(soon([&] { return hidden || screen.pixel(30, 20) != 0; }));
    }
    void closes()
    {
        if (std::exchange(open, false))
            host.call(EffectCall::editorClose);
        holds = false;
    }
    void hides()
    {
        screen.hideHost();
        hidden = true;
        holds = false;
    }

    void goes(unsigned number)
    {
        constexpr std::pair<int, int> places[] = {{540, 90},  {612, 90},  {684, 188}, {90, 150},
                                                  {870, 132}, {220, 180}, {720, 20},  {1100, 350}};
        const auto [x, y] = places[number % std::size(places)];
        screen.point(x, y - static_cast<int>(number / 8 % 30));
        if (holds)
            return;
        std::this_thread::sleep_for(50ms);    // lets a control follow
        if (listens())
            isSurprisedBy("a control that follows an empty hand");
    }

    // Opens the menu with a click on the program's name. The menu closes with Escape, or with the window.
    void opensMenu(unsigned number)
    {
        constexpr int escape = 9;
        if (pressed || hidden || !open)
            return;
        const auto isUp = [&] { return !screen.popUps().empty(); };
        if (isUp())    // a press on the name has opened the menu already
            screen.key(escape);
        soon([&] { return !isUp(); }, 5s);
        screen.click(156, 228);    // "PROG": an earlier action may have opened another page
        for (int clicks = 0; clicks < 5 && !isUp(); ++clicks) {    // the panel may not be ready yet
            screen.click(140, 95);
            soon(isUp, 2s);
        }
        if (!isUp())
            isSurprisedBy("no menu");
        screen.point(170, 112);               // moves into a sub-menu
        std::this_thread::sleep_for(50ms);    // lets it open
        const auto shows = [at = screen.onScreen(140, 95)](const Area& monitor) { return monitor.holds(at); };
        if (const auto monitor = std::ranges::find_if(monitors, shows); monitor != monitors.end())
            for (const Area& menu : screen.popUps())
                if (!monitor->holds(menu))
                    isSurprisedBy("a menu that leaves its monitor");
        if (number % 2)
            hides();
        else
            screen.key(escape);
        if (!soon([&] { return !isUp(); }, 5s))
            isSurprisedBy("a menu that stays");
    }

    void movesWindow(unsigned number)
    {
        constexpr std::pair<int, int> places[] = {{0, 0}, {150, 150}, {380, 400}, {470, 100}, {560, 300}};
        const auto [x, y] = places[number % std::size(places)];
        screen.moveHost(x, y);
    }

    const PluginBundle bundle{BUNDLE};
    VirtualScreen screen;
    HostedEffect host{bundle, 48000, 256};
    bool open = false, hidden = false;
    bool pressed = false, holds = false;    // `pressed`: mouse button is down; `holds`: may hold a control
    std::set<int> taken;                    // parameters that are held, according to the reports to the host
    std::string surprised;
};

const std::array<Walk<HandOnPanel>::Deed, 12> HandOnPanel::deeds = {{
    {"goes somewhere", [](HandOnPanel& hand, unsigned number) { hand.goes(number); }},
    {"goes on", [](HandOnPanel& hand, unsigned number) { hand.goes(number); }},
    {"presses",
     [](HandOnPanel& hand, unsigned) {
         if (std::exchange(hand.pressed, true))
             return;
         hand.screen.press();
         hand.holds = hand.open && !hand.hidden;
     }},
    {"lets go",
     [](HandOnPanel& hand, unsigned) {
         hand.screen.release();
         hand.pressed = hand.holds = false;
     }},
    {"uses the other button",
     [](HandOnPanel& hand, unsigned) {
         hand.screen.press(3);
         hand.screen.release(3);
     }},
    {"turns the wheel",
     [](HandOnPanel& hand, unsigned number) {
         hand.screen.press(4 + number % 2);
         hand.screen.release(4 + number % 2);
     }},
    {"sees the host hide the window", [](HandOnPanel& hand, unsigned) { hand.hides(); }},
    {"sees it again",
     [](HandOnPanel& hand, unsigned) {
         hand.screen.showHost();
         hand.hidden = false;
     }},
    {"sees the host close the panel", [](HandOnPanel& hand, unsigned) { hand.closes(); }},
    {"opens the panel", [](HandOnPanel& hand, unsigned) { hand.opens(); }},
    {"moves the window", [](HandOnPanel& hand, unsigned number) { hand.movesWindow(number); }},
    {"opens the menu of programs", [](HandOnPanel& hand, unsigned number) { hand.opensMenu(number); }},
}};

}

TEST(PluginThreads, randomMouseActionsReportOnlyWhatTheMouseChanges)
{
    Walk<HandOnPanel>(HandOnPanel::deeds).go(2, 30);
}
