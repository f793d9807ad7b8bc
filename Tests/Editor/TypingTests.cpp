#include "AEffGUIEditor.h"
#include "CoreDspc.h"
#include "CoreKehk.h"
#include "FakeEffect.h"
#include "PanelRecords.h"
#include "VirtualScreen.h"

#include <gmock/gmock.h>

namespace {

// A window that contains only the character display.
struct TextWindow : AEffGUIEditor {
    TextWindow(void* parent, CorePpwr* effect) : AEffGUIEditor(nullptr)
    {
        UiLock lock = enterUi();
        content = std::make_shared<CoreFrme>(CRect{0, 0, 300, 200}, parent, this, effect, true);
        content->setmb({0, 0, 300, 200}, 6, 12);
        frame = content.get();
        keys = std::make_unique<CoreKehk>(content, effect);
    }
    ~TextWindow() override
    {
        UiLock lock = enterUi();
        keys.reset();
        frame = nullptr;
        content.reset();
    }

    void closeKeys()
    {
        UiLock lock = enterUi();
        keys.reset();
    }

    CoreSptr<CoreFrme> content;
    std::unique_ptr<CoreKehk> keys;
};

}

TEST(TypingThreads, goesToTheDisplayWhileAFieldIsArmed)
{
    VirtualScreen screen;
    ASSERT_TRUE(screen.works());
    screen.focusHost();
    const uint32_t before = screen.focus();
    FakeEffect effect;
    TextWindow window(screen.hostWindow(), &effect);

    std::vector<CoreDspc::CoreMslc> told;
    const auto hears = [&](size_t count) {
        for (const auto& [id, bytes] : effect.takeWritten())
            if (id == PanelProperty::message)
                std::memcpy(&told.emplace_back(), bytes.data(), bytes.size());
        return told.size() >= count;
    };
    ASSERT_TRUE(soon([&] {
        screen.click(30, 40);
        return hears(1);
    }));
    effect.put(PanelProperty::keyboard, uint8_t(1));    // the display begins to edit a text field
    window.keys->updte();
    ASSERT_TRUE(soon([&] { return screen.focus() != before; }));

    hears(0);
    told.clear();
    constexpr int a = 38, point = 60, remove = 119, enter = 36;    // key codes of a common keyboard
    for (const int key : {a, point, remove, enter})
        screen.key(key);
    ASSERT_TRUE(soon([&] { return hears(4); }));
    using Message = CoreDspc::CoreMslc;
    EXPECT_THAT(told, testing::Each(testing::Field(&Message::kind, Message::key)));
    std::vector<int> keys;
    std::ranges::transform(told, std::back_inserter(keys), &Message::value);
    EXPECT_THAT(keys, testing::ElementsAre('a', '.' + 96, 46, 13));

    effect.put(PanelProperty::keyboard, uint8_t(0));
    window.keys->updte();
    EXPECT_TRUE(soon([&] { return screen.focus() == before; }));

    effect.put(PanelProperty::keyboard, uint8_t(1));
    window.keys->updte();
    told.clear();
    window.closeKeys();    // happens when the window closes
    EXPECT_TRUE(hears(1));
    EXPECT_EQ(told.back().value, 13);
}
