#include "EditorRig.h"

#include <random>

using namespace std::chrono_literals;

namespace {

// Publishes a menu with this many items, as the display does.
void armMenu(FakeInstance& instance, int items)
{
    std::vector<PopupItem> entries(items + 2);
    for (size_t i = 0; i < entries.size(); ++i)
        std::snprintf(entries[i].text, sizeof entries[i].text, "Item %zu", i);
    instance.put(PanelProperty::menuItems, entries.data(), entries.size());
    instance.announce(
        PanelProperty::menuState,
        CoreCnst::POPMENUSTATELOC{
            .active = 1, .entries = int(entries.size()), .width = 10, .height = 3, .itemsPerColumn = 16});
}

}

// The window opens and closes while the engine plays and the mouse is used all over the panel.
TEST_F(Editor, opensAndClosesUnderFullLoadThreads)
{
    make(std::make_shared<CoreSkin>(pool, RESOURCES "Skins/Graphite"), {});
    const std::jthread engine([&](std::stop_token end) {
        PanelSnapshot now;
        for (int pass = 0; !end.stop_requested(); ++pass) {
            now.freshLevels = 1;
            now.overload = pass / 7 % 2;
            now.bypassed = pass / 50 % 2;
            now.selectionKey = pass / 100;
            now.levels.fill(-(pass % 60));
            for (size_t i = 0; i < now.parameters.size(); ++i)
                now.parameters[i] = float((pass + i) % 100) / 100;
            instance.publish(now);
            if (pass % 10 == 0)
                armMenu(instance, pass % 40);
            if (pass % 25 == 0)
                instance.announce(PanelProperty::keyboard, uint8_t(pass / 25 % 2));
            instance.takeWritten();
            std::this_thread::sleep_for(1ms);    // lets the editor follow
        }
    });

    std::mt19937 random(1);
    const auto anywhere = [&] { return CPoint{double(random() % 900), double(random() % 276)}; };
    for (int round = 0; round < 500; ++round) {
        ASSERT_TRUE(editor->open(nullptr));
        for (int i = 0; i < 5; ++i) {
            const auto ui = editor->enterUi();
            frame().handle({CInput::press, anywhere(), kLButton});
            frame().handle({CInput::move, anywhere(), kLButton});
            frame().picture();
            frame().handle({CInput::release, anywhere()});
            editor->idle();
        }
        editor->close();
        EXPECT_FALSE(editor->isopn());
    }
}
