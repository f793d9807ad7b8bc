#include "CoreEdmn.h"
#include "PanelRig.h"

#include <thread>

namespace {

// Menu 2, as the display publishes it, and a mouse that chooses from it.
struct DisplayMenu : Panel, CControlListener {
    using Entries = std::vector<std::pair<int, std::string>>;

    void valueChanged(CControl* control) override
    {
        root = dynamic_cast<COptionMenu*>(control);
        EXPECT_EQ(control->getTag(), CoreEdmn::firstTag + 2);
        if (whileUp)
            whileUp();
        menu->setrs();
    }

    void SetUp() override
    {
        frame->setmb({0, 0, 600, 120}, 6, 12);
        menu = std::make_unique<CoreEdmn>(&effect, 2, SkinLayout());
        menu->open(frame, this);
    }

    void arm(const Entries& entries, bool active = true)
    {
        std::vector<PopupItem> items;
        for (const auto& [parent, text] : entries) {
            items.push_back({.parent = parent});
            text.copy(items.back().text, sizeof items.back().text);
        }
        const CoreCnst::POPMENUSTATELOC state{
            .active = active, .entries = 1, .x = 1, .y = 1, .width = 5, .height = 1, .itemsPerColumn = 50};
        effect.put(PanelProperty::menuItems + 2, items.data(), items.size());
        effect.put(PanelProperty::menuState + 2, state);
        menu->updte();
    }

    // Opens the menu and chooses an entry of its first level. Returns whether a menu opened.
    bool choose(int entry)
    {
        constexpr double row = 18, first = 13;
        const double y = 12 + first + entry * row;
        int step = 0;
        frame->menuInput = [&](CInput& input) {
            input = {step == 0 ? CInput::move : CInput::release, {30, y}, step == 0 ? kLButton : 0L};
            return ++step <= 2;
        };
        click(8, 14);
        return step > 0;
    }

    std::unique_ptr<CoreEdmn> menu;
    COptionMenu* root = nullptr;
    std::function<void()> whileUp;
};

// Returns the entries in one line, with sub-menus in brackets, and a star after each ticked entry.
std::string tree(const COptionMenu& menu)
{
    std::string text;
    for (int i = 0; i < menu.getNbEntries(); ++i) {
        text += (i ? " " : "") + menu.getEntry(i) + (menu.hasTick(i) ? "*" : "");
        if (const COptionMenu* subMenu = menu.getSubMenu(i))
            text += "(" + tree(*subMenu) + ")";
    }
    return text;
}

const DisplayMenu::Entries seven = {{-1, "Input"}, {-1, "A"}, {-1, "B"}, {2, "B1"},
                                    {2, "B2"},     {-1, "C"}, {-1, "B2"}};

}

TEST_F(DisplayMenu, showsTheDisplaysEntriesAsATree)
{
    const struct {
        DisplayMenu::Entries entries;
        const char* tree;    // menu after the second entry was chosen
    } cases[] = {
        {seven, "Input(B1 B2*) A* B(B1 B2*) C"},
        {{{-1, "T"}, {-1, "x"}, {-1, "-"}, {-1, "T"}, {-1, "G"}, {4, "g"}, {-1, "y"}, {-1, "y"}},
         "T(x y*) x* - T G(g) y"},
        {{{-1, "T"}, {-1, "x"}, {-1, "G"}, {77, "g"}, {-1, "none"}}, "T() x* G(g)"},
    };
    for (const auto& [entries, expected] : cases) {
        arm(entries);
        ASSERT_TRUE(choose(1));
        EXPECT_EQ(tree(*root), expected);
    }
}

TEST_F(DisplayMenu, sendsTheChosenEntryToTheDisplay)
{
    arm(seven);
    ASSERT_TRUE(choose(3));
    const auto written = effect.takeWritten();
    ASSERT_EQ(written.back().id, PanelProperty::menuChoice + 2);
    EXPECT_EQ(written.back().bytes, "\xFF\xFF\xFF\xFF"
                                    "C" +
                                        std::string(47, '\0'));

    const std::string longest(48, 'x');
    arm({{-1, "T"}, {-1, longest}, {-1, "0"}, {-1, ""}});
    ASSERT_TRUE(choose(1));
    EXPECT_EQ(effect.takeWritten().back().bytes.substr(4), longest.substr(1) + '\0');
    arm({{-1, "T"}, {-1, longest}, {-1, "0"}, {-1, ""}});
    ASSERT_TRUE(choose(2));
    for (const auto& each : effect.takeWritten())
        EXPECT_NE(each.id, PanelProperty::menuChoice + 2) << "0 stands for no value";
}

TEST_F(DisplayMenu, opensOnlyWhileItIsArmed)
{
    EXPECT_FALSE(choose(1));
    arm(seven);
    EXPECT_TRUE(choose(1));
    EXPECT_FALSE(choose(1)) << "the display has yet to answer";
    arm(seven, false);
    EXPECT_FALSE(choose(1));
    arm({});
    EXPECT_FALSE(choose(1));

    arm(seven);
    menu->close();
    EXPECT_FALSE(choose(1));
    EXPECT_EQ(frame->getNbViews(), 0u);
    menu->open(frame, this);
    EXPECT_TRUE(choose(1)) << "it was armed while the window was closed";
}

TEST_F(DisplayMenu, newEntriesWaitUntilTheMenuIsClosed)
{
    arm(seven);
    whileUp = [&] { arm({{-1, "T"}, {-1, "new"}, {-1, "new"}}); };
    ASSERT_TRUE(choose(3));
    EXPECT_EQ(effect.takeWritten().back().bytes[4], 'C');
    whileUp = nullptr;
    ASSERT_TRUE(choose(1));
    EXPECT_EQ(tree(*root), "T(new*) new*");
}

TEST_F(DisplayMenu, canGetNewEntriesWhileItIsInUseThreads)
{
    std::atomic<bool> done = false;
    std::thread display([&] {
        for (size_t length = 0; !done; length = (length + 7) % 60)
            arm(Entries(length, {-1, "entry"}));
    });
    int opened = 0;
    for (int round = 0; round < 2000 || opened < 100; ++round) {
        opened += choose(round % 5);
        if (round % 50 == 0) {
            menu->close();
            menu->open(frame, this);
        }
    }
    done = true;
    display.join();
}

TEST_F(DisplayMenu, isPlacedByTheSkin)
{
    SkinLayout layout;
    layout[SkinLayout::presetsMenuMinX] = 700;
    layout[SkinLayout::presetsMenuMaxX] = 760;
    layout[SkinLayout::presetsMenuMinY] = 200;
    layout[SkinLayout::presetsMenuMaxY] = 220;
    layout[SkinLayout::presetsMenuDisableLast] = 1;
    menu = std::make_unique<CoreEdmn>(&effect, 2, layout);
    menu->open(frame, this);
    arm(seven);
    EXPECT_FALSE(choose(1));

    int step = 0;
    frame->menuInput = [&](CInput& input) {
        input = {step == 0 ? CInput::move : CInput::release, {720, 213}, step == 0 ? kLButton : 0L};
        return ++step <= 2;
    };
    click(760, 220);
    ASSERT_TRUE(root);
    EXPECT_EQ(tree(*root), "A* B(B1 B2*) C");
}
