#include "AEffGUIEditor.h"
#include "CFrame.h"
#include "COptionMenu.h"
#include "Controls.h"
#include "VirtualScreen.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

// The library that finds fonts for the menus keeps some memory until the process ends.
extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libfontconfig";
}

namespace {

// An editor with a knob. A click to the right of the knob opens a menu.
class SmallEditor : public AEffGUIEditor, public CControlListener {
public:
    SmallEditor() : AEffGUIEditor(nullptr)
    {
        rect.right = 300;
        rect.bottom = 200;
    }
    ~SmallEditor() override { close(); }

    bool open(void* parent) override
    {
        UiLock lock = enterUi();
        AEffGUIEditor::open(parent);
        panel.setPlatformBitmap(Picture::builtIn(100, getDensity()));
        content = std::make_unique<Content>(parent, this);
        frame = content.get();
        knob = std::make_unique<CAnimKnob>(CRect{10, 10, 66, 66}, this, 5, nullptr);
        content->addView(knob.get());
        content->addView(&content->menu);
        return true;
    }

    void close() override
    {
        UiLock lock = enterUi();
        knob.reset();
        frame = nullptr;
        content.reset();
    }

    void idle() override
    {
        ++idles;
        AEffGUIEditor::idle();
    }

    void valueChanged(CControl* control) override
    {
        if (control->getTag() == 5)
            value = control->getValue();
        else
            ++choices;
    }

    void controlBeginEdit(CControl*) override { ++begun; }
    void controlEndEdit(CControl*) override { ++ended; }

    struct Content : CFrame {
        Content(void* parent, SmallEditor* editor)
            : CFrame({0, 0, 300, 200}, parent, editor), menu({150, 20, 150, 20}, editor, 2000)
        {
            setBackground(&editor->panel);
            for (const char* text : {"one", "two", "three"})
                menu.addEntry(text);
        }
        CMouseEventResult onMouseDown(const CPoint& where, long buttons) override
        {
            if (where.x > 100) {
                menuIsUp = true;
                menu.onMouseDown({}, kLButton);
                menuIsUp = false;
            }
            return CFrame::onMouseDown(where, buttons);
        }

        COptionMenu menu;
        std::atomic<bool> menuIsUp = false;
    };

    bool hasPictures(double density) override { return density <= mostDensity; }
    double mostDensity = 1;
    CBitmap panel;
    std::unique_ptr<Content> content;
    std::unique_ptr<CAnimKnob> knob;
    std::atomic<float> value = 0;
    std::atomic<int> choices = 0, idles = 0, begun = 0, ended = 0;
};

uint32_t colourOfPanel(int x, int y)
{
    static const auto panel = Picture::builtIn(100);
    return panel->pixel(x, y) & 0xFFFFFF;
}

}

TEST(WindowThreads, showsTheFrameAtEachColourDepthAndFollowsTheMouse)
{
    for (int depth : {24, 32}) {
        VirtualScreen screen(depth);
        ASSERT_TRUE(screen.works());
        SmallEditor editor;
        editor.open(screen.hostWindow());
        EXPECT_TRUE(soon([&] { return screen.pixel(250, 60) == colourOfPanel(250, 60); })) << depth;

        screen.point(30, 40);
        screen.press();
        screen.point(30, -60);    // leaves the frame with the button held
        screen.release();
        EXPECT_TRUE(soon([&] { return editor.value == 0.5f; })) << editor.value;

        screen.click(30, 40, 5);    // a notch of the wheel towards the user
        EXPECT_TRUE(soon([&] { return editor.value == 0.49f; })) << editor.value;
        int before = editor.idles;
        EXPECT_TRUE(soon([&] { return editor.idles > before + 10; }));
    }
}

// When the host hides the window during a drag, the drag must end at once. Until the window shows again, the
// mouse must not turn the knob.
TEST(WindowThreads, aDragEndsWhenTheHostHidesTheWindow)
{
    VirtualScreen screen;
    ASSERT_TRUE(screen.works());
    SmallEditor editor;
    editor.open(screen.hostWindow());
    const auto severalRounds = [&] {
        return soon([&, before = +editor.idles] { return editor.idles > before + 3; });
    };
    ASSERT_TRUE(severalRounds());

    int drags = 0;
    for (const bool releasedMeanwhile : {true, false}) {
        SCOPED_TRACE(releasedMeanwhile);
        screen.point(30, 40);
        screen.press();
        screen.point(30, 20);
        const float turned = 0.1f * float(++drags);
        ASSERT_TRUE(soon([&] { return editor.value == turned; })) << editor.value;
        screen.hideHost();
        EXPECT_TRUE(soon([&] { return editor.ended == drags; }));
        if (releasedMeanwhile)
            screen.release();
        screen.point(30, 60);
        screen.showHost();
        screen.point(30, 50);
        EXPECT_TRUE(severalRounds());
        if (!releasedMeanwhile)
            screen.release();
        EXPECT_EQ(editor.value, turned);
        EXPECT_EQ(editor.begun, drags);
        EXPECT_EQ(editor.ended, drags);
    }
}

TEST(WindowThreads, menusReachBeyondTheFrameAndCloseWithTheEditor)
{
    VirtualScreen screen;
    ASSERT_TRUE(screen.works());
    SmallEditor editor;
    editor.open(screen.hostWindow());
    ASSERT_TRUE(soon([&] { return screen.pixel(250, 60) == colourOfPanel(250, 60); }));

    uint32_t panel = screen.pixel(160, 30);
    screen.click(160, 30);
    ASSERT_TRUE(soon([&] { return screen.pixel(160, 30) != panel; }));
    screen.click(170, 45);    // chooses the second entry
    EXPECT_TRUE(soon([&] { return editor.choices == 1; }));
    EXPECT_EQ(editor.content->menu.getLastResult(), 1);

    screen.click(160, 30);
    ASSERT_TRUE(soon([&] { return editor.content->menuIsUp.load(); }));
    editor.close();
    EXPECT_EQ(editor.choices, 1);
}

// The frame begins at 150, 150 on the screen. There may be a gap between the monitors.
TEST(WindowThreads, menusStayOnTheMonitorWhereTheClickWas)
{
    struct Place {
        int x, y;
    };
    const struct {
        int times, width, height;    // density of the screen, and size of the first monitor
        Place second, click, menu, free;
    } cases[] = {
        {1, 250, 800, {250, 0}, {160, 30}, {160, 30}, {140, 30}},
        {1, 320, 800, {320, 0}, {160, 30}, {140, 30}, {175, 30}},
        {1, 320, 800, {320, 0}, {180, 30}, {175, 30}, {160, 30}},    // click on the second monitor
        {1, 1280, 200, {0, 400}, {160, 30}, {160, 5}, {160, 55}},
        {2, 490, 1600, {490, 0}, {180, 30}, {175, 30}, {160, 30}},
    };
    for (const auto& [times, width, height, second, click, menu, free] : cases) {
        SCOPED_TRACE(testing::Message() << times << ' ' << width << ' ' << click.x);
        VirtualScreen screen(24, 96 * times);
        ASSERT_TRUE(screen.works());
        ASSERT_TRUE(screen.addMonitor({0, 0, width, height}));
        ASSERT_TRUE(screen.addMonitor({second.x, second.y, 1280 * times, 800 * times}));
        SmallEditor editor;
        editor.open(screen.hostWindow());
        const auto isFree = [&](const Place& at) {
            return screen.pixel(at.x * times, at.y * times) == colourOfPanel(at.x, at.y);
        };
        ASSERT_TRUE(soon([&] { return isFree(menu) && isFree(free); }));
        screen.click(click.x * times, click.y * times);
        EXPECT_TRUE(soon([&] { return !isFree(menu); }));
        EXPECT_TRUE(isFree(free));
    }
}

// Pictures, drags and menus must be in the right places at each pixel density. Positions are in pixels of the
// frame, before the frame is enlarged.
TEST(WindowThreads, isEnlargedOnDenseScreensAsItsPicturesAllow)
{
    const struct {
        int dpi;
        double mostDensity, factor;
        int copies;    // screen pixels for each painted pixel, in both directions
    } cases[] = {{96, 1, 1, 1},    {191, 1, 1, 1}, {192, 1, 2, 2},   {288, 1, 3, 3}, {143, 2, 1, 1},
                 {144, 2, 1.5, 1}, {192, 2, 2, 1}, {192, 1.5, 2, 2}, {240, 2, 2, 1}, {288, 2, 3, 2}};
    for (const auto& [dpi, mostDensity, factor, copies] : cases) {
        SCOPED_TRACE(testing::Message() << dpi << " dpi, " << mostDensity);
        VirtualScreen screen(24, dpi);
        ASSERT_TRUE(screen.works());
        SmallEditor editor;
        editor.mostDensity = mostDensity;
        ERect* size;
        editor.getRect(&size);    // hosts ask for the size before they open the editor
        EXPECT_EQ(size->right, 300 * factor);
        EXPECT_EQ(size->bottom, 200 * factor);

        editor.open(screen.hostWindow());
        const auto pixel = [&](int x, int y) { return screen.pixel(int(x * factor), int(y * factor)); };
        ASSERT_TRUE(soon([&] { return pixel(250, 60) == colourOfPanel(250, 60); }));
        const auto painted = editor.panel.getPlatformBitmap();
        for (int x = int(190 * factor); x < 200 * factor; ++x)    // pixels at the display's edge
            for (int y = int(52 * factor); y < 60 * factor; ++y)
                ASSERT_EQ(screen.pixel(x, y), painted->pixel(x / copies, y / copies) & 0xFFFFFF)
                    << x << ' ' << y;

        const auto onScreen = [&](int place) { return int(place * factor); };
        screen.point(onScreen(30), onScreen(60));
        screen.press();
        screen.point(onScreen(30), onScreen(-40));
        screen.release();
        EXPECT_TRUE(soon([&] { return editor.value == 0.5f; })) << editor.value;

        const uint32_t panel = pixel(160, 30);
        screen.click(onScreen(160), onScreen(30));
        ASSERT_TRUE(soon([&] { return pixel(160, 30) != panel; }));
        screen.click(onScreen(170), onScreen(62));    // chooses the third entry
        EXPECT_TRUE(soon([&] { return editor.choices == 1; }));
        EXPECT_EQ(editor.content->menu.getLastResult(), 2);
    }
}

// At a density of one and a half, a view may begin and end within a pixel. Painting only the changed part
// must give the same picture as painting all.
TEST(Window, repaintingAPartGivesTheSamePictureAsRepaintingAll)
{
    const VirtualScreen screen(24, 144);
    ASSERT_TRUE(screen.works());
    SmallEditor editor;
    editor.mostDensity = 2;
    editor.open(nullptr);
    CBitmap light(98, editor.getDensity());
    CView view({205, 61, 223, 79});
    view.setBackground(&light);
    CFrame& frame = *editor.content;
    frame.addView(&view);
    frame.picture();
    for (const CPoint& place : {CPoint{200, 60}, {207, 63}, {212, 65}})
        view.setViewSize({place.x, place.y, place.x + 18, place.y + 18});

    const auto pixels = [&] {
        std::vector<uint32_t> all;
        const Picture& picture = frame.picture();
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x)
                all.push_back(picture.pixel(x, y));
        return all;
    };
    const auto inPart = pixels();
    EXPECT_EQ(inPart.size(), 450u * 300);
    frame.setDirty();
    EXPECT_TRUE(inPart == pixels());
    frame.removeView(&view, false);
}

TEST(Window, isNeverWiderThan32767Pixels)
{
    const VirtualScreen screen(24, 192);
    ASSERT_TRUE(screen.works());
    struct HugeEditor : SmallEditor {
        HugeEditor() { rect.right = 20000; }
    } editor;
    ERect* size;
    editor.getRect(&size);
    EXPECT_EQ(size->right, 32767);
    EXPECT_EQ(size->bottom, 400);
}

TEST(WindowThreads, keysGoToTheHostUntilTheEditorCapturesThem)
{
    VirtualScreen screen;
    ASSERT_TRUE(screen.works());
    SmallEditor editor;
    editor.open(screen.hostWindow());
    ASSERT_TRUE(soon([&] { return screen.pixel(250, 60) == colourOfPanel(250, 60); }));

    constexpr int a = 38, enter = 36, leftShift = 50;    // key codes of a common keyboard
    screen.focusHost();
    screen.point(30, 40);
    screen.key(a);
    EXPECT_THAT(screen.keysOfHost(), ElementsAre(a, -a));

    const uint32_t before = screen.focus();
    std::atomic<int> keys = 0, last = 0;
    editor.content->captureKeys([&](int key) {
        last = key;
        ++keys;
    });
    ASSERT_TRUE(soon([&] { return screen.focus() != before; }));
    screen.key(a);
    EXPECT_TRUE(soon([&] { return last == 'a'; }));
    screen.key(leftShift);
    screen.key(enter);
    EXPECT_TRUE(soon([&] { return last == 13; }));
    EXPECT_EQ(keys, 2);
    EXPECT_THAT(screen.keysOfHost(), IsEmpty());

    editor.content->captureKeys({});
    EXPECT_TRUE(soon([&] { return screen.focus() == before; }));
    screen.key(a);
    EXPECT_THAT(screen.keysOfHost(), ElementsAre(a, -a));
}

namespace {

constexpr int escape = 9, space = 65;

// An editor in a host that has the focus.
struct MenuKeys : testing::Test {
    void SetUp() override
    {
        ASSERT_TRUE(screen.works());
        screen.focusHost();
        editor.open(screen.hostWindow());
        ASSERT_TRUE(soon([&] { return screen.pixel(250, 60) == colourOfPanel(250, 60); }));
    }
    bool opensMenu()
    {
        screen.click(160, 30);
        return soon([&] { return screen.pixel(160, 30) != colourOfPanel(160, 30); });
    }
    bool closesMenu()
    {
        return soon([&] { return !editor.content->menuIsUp; });
    }

    VirtualScreen screen;
    SmallEditor editor;
};
using MenuKeysThreads = MenuKeys;

}

TEST_F(MenuKeysThreads, keysGoToAnOpenMenuUntilItCloses)
{
    const struct {
        const char* end;
        std::function<void()> hand;
    } cases[] = {
        {"Escape", [&] { screen.pressKey(escape); }},
        {"a choice", [&] { screen.click(170, 45); }},
        {"a click beside it", [&] { screen.click(600, 300); }},
    };
    for (const auto& [end, hand] : cases) {
        SCOPED_TRACE(end);
        ASSERT_TRUE(opensMenu());
        ASSERT_TRUE(soon([&] { return !screen.keyboardIsFree(); }));
        screen.key(space);
        hand();
        ASSERT_TRUE(closesMenu());
        screen.releaseKey(escape);
        ASSERT_TRUE(soon([&] { return screen.keyboardIsFree(); }));
        screen.key(space);
        EXPECT_THAT(screen.keysOfHost(), ElementsAre(space, -space));
    }
    EXPECT_EQ(editor.choices, 1);
}

TEST_F(MenuKeysThreads, keysReturnToTheEarlierReceiverWhenAMenuCloses)
{
    std::atomic<int> typed = 0;
    editor.content->captureKeys([&](int) { ++typed; });
    ASSERT_TRUE(soon([&] {
        screen.key(space);
        return typed > 0;
    }));
    SmallEditor other;    // lies on top of the first editor
    other.open(screen.hostWindow());
    ASSERT_TRUE(soon([&] { return other.idles > 2; }));
    ASSERT_TRUE(opensMenu());
    ASSERT_TRUE(soon([&] { return !screen.keyboardIsFree(); }));
    const int before = typed;
    screen.key(space);
    screen.key(escape);
    ASSERT_TRUE(soon([&] { return screen.keyboardIsFree(); }));
    EXPECT_EQ(typed, before);
    screen.key(space);
    EXPECT_TRUE(soon([&] { return typed == before + 1; }));
}

TEST_F(MenuKeysThreads, aMenuGetsTheKeysOnceAnotherProgramReleasesTheKeyboard)
{
    ASSERT_TRUE(screen.holdKeyboard());
    ASSERT_TRUE(opensMenu());
    screen.key(escape);
    EXPECT_THAT(screen.keysOfHost(), ElementsAre(escape, -escape));
    screen.releaseKeyboard();
    ASSERT_TRUE(soon([&] { return !screen.keyboardIsFree(); }));
    screen.key(escape);
    EXPECT_TRUE(closesMenu());
}

// On a busy machine, the mouse may be elsewhere when the menu opens. The release of the click must choose
// nothing.
TEST_F(MenuKeysThreads, theClickThatOpensAMenuChoosesNothing)
{
    {
        const auto busy = editor.enterUi();
        screen.click(160, 30);
        screen.point(250, 150);
    }
    ASSERT_TRUE(soon([&] { return !screen.keyboardIsFree(); }));
    screen.key(escape);
    ASSERT_TRUE(closesMenu());
    EXPECT_EQ(editor.choices, 0);
}

TEST_F(MenuKeysThreads, aMenuClosesWhenItsWindowIsHidden)
{
    ASSERT_TRUE(opensMenu());
    screen.hideHost();
    EXPECT_TRUE(closesMenu());
    EXPECT_TRUE(soon([&] { return screen.keyboardIsFree(); }));
}

TEST(WindowThreads, survivesAHostThatDestroysItsWindowFirst)
{
    VirtualScreen screen;
    ASSERT_TRUE(screen.works());
    SmallEditor editor;
    editor.open(screen.hostWindow());
    ASSERT_TRUE(soon([&] { return editor.idles > 2; }));
    screen.closeHost();
    int before = editor.idles;
    EXPECT_TRUE(soon([&] { return editor.idles > before + 2; }));
    editor.close();
}

TEST(WindowThreads, opensAndClosesWhileAnotherThreadMovesTheViews)
{
    VirtualScreen screen;
    ASSERT_TRUE(screen.works());
    SmallEditor editor;
    for (int round = 0; round < 50; ++round) {
        editor.open(screen.hostWindow());
        std::thread refresh([&] {
            CFrame& frame = *editor.content;
            for (int i = 0; i < 200; ++i) {
                editor.knob->setValue(float(i % 11) / 10);
                editor.knob->setViewSize({10.0 + i % 3, 10, 66, 66});
                frame.removeView(editor.knob.get(), false);
                frame.addView(editor.knob.get());
                frame.captureKeys([](int) {});
            }
        });
        screen.click(30, 40);
        screen.click(160, 30);
        refresh.join();
        editor.close();
    }
    EXPECT_EQ(editor.getFrame(), nullptr);
}
