#include "AEffGUIEditor.h"
#include "CFrame.h"
#include "Controls.h"
#include "Strip.h"

#include <gmock/gmock.h>

#include <thread>

using testing::ElementsAre;
using testing::FloatNear;
using testing::IsEmpty;

namespace {

struct Values : CControlListener {
    static constexpr float begun = -1, ended = -2;

    void valueChanged(CControl* control) override { all.push_back(control->getValue()); }
    void controlBeginEdit(CControl*) override { note(begun); }
    void controlEndEdit(CControl*) override { note(ended); }
    void note(float edit)
    {
        if (withEdits)
            all.push_back(edit);
    }
    std::vector<float> take() { return std::exchange(all, {}); }

    std::vector<float> all;
    bool withEdits = false;
};

auto about(float value)
{
    return FloatNear(value, 1e-5f);
}

struct Controls : testing::Test {
    void press(double x, double y, long buttons = kLButton)
    {
        frame.handle({CInput::press, {x, y}, buttons});
    }
    void drag(double x, double y, long buttons = kLButton) { frame.handle({CInput::move, {x, y}, buttons}); }
    void release(double x, double y) { frame.handle({CInput::release, {x, y}}); }

    struct Editor : AEffGUIEditor {
        Editor() : AEffGUIEditor(nullptr) {}
        void show(CFrame& shown) { frame = &shown; }
    } editor;
    CFrame frame{{0, 0, 400, 400}, nullptr, &editor};
    Values told;
};

}

TEST_F(Controls, aStripShowsTheImageOfItsValue)
{
    auto five = strip(10, 10, 5);
    CMovieBitmap all({0, 0, 10, 10}, &told, 0, five.get());
    CMovieBitmap three({20, 0, 30, 10}, &told, 0, 3, 10, five.get());
    // This view is two images high, so it also shows the next image.
    CMovieBitmap low({40, 0, 50, 20}, &told, 0, 5, 10, five.get());
    CMovieBitmap empty({60, 0, 70, 10}, &told, 0, nullptr);
    for (CView* view : std::initializer_list<CView*>{&all, &three, &low, &empty})
        frame.addView(view);

    const struct {
        float value;
        unsigned ofAll, ofThree;
    } cases[] = {{0, 1, 1},     {0.12f, 1, 1}, {0.13f, 2, 1}, {0.5f, 3, 2}, {0.74f, 4, 2},
                 {0.75f, 4, 3}, {7, 5, 3},     {-1, 1, 1},    {NAN, 1, 1}};
    for (auto [value, ofAll, ofThree] : cases) {
        all.setValue(value);
        three.setValue(value);
        EXPECT_EQ(colourAt(frame.picture(), 5, 5), ofAll) << value;
        EXPECT_EQ(colourAt(frame.picture(), 25, 5), ofThree) << value;
    }
    EXPECT_EQ(colourAt(frame.picture(), 45, 15), 2u);
    EXPECT_THAT(told.all, IsEmpty());
}

TEST_F(Controls, aDragTurnsAKnobRelativeToWhereItBegan)
{
    CAnimKnob knob({100, 100, 156, 156}, &told, 0, nullptr);
    frame.addView(&knob);
    knob.setValue(0.5f);
    knob.setDefaultValue(0.25f);

    press(120, 120, kRButton);
    frame.handle({CInput::release, {120, 120}});
    press(120, 120);
    EXPECT_THAT(told.take(), IsEmpty());
    drag(120, 100);
    knob.setValue(0.2f);    // a late value from the engine doesn't disturb the drag
    drag(300, 80);
    drag(300, -200);
    drag(300, 60);
    drag(300, 40, kLButton | kShift);
    frame.handle({CInput::wheel, {120, 120}, kLButton, 1});
    drag(300, 20);
    release(300, 20);
    drag(300, 0);
    EXPECT_THAT(told.take(), ElementsAre(about(0.6f), about(0.7f), about(1), about(0.8f), about(0.81f),
                                         about(0.82f), about(0.92f)));

    press(120, 120, kLButton | kControl);
    release(120, 120);
    EXPECT_THAT(told.take(), ElementsAre(0.25f));

    knob.setWheelInc(0.1f);
    frame.handle({CInput::wheel, {120, 120}, 0, 2});
    frame.handle({CInput::wheel, {120, 120}, kShift, -1});
    EXPECT_THAT(told.take(), ElementsAre(about(0.45f), about(0.44f)));

    knob.setValue(0.5f);
    editor.setKnobMode(AEffGUIEditor::relativeCircular);
    press(128, 110);
    drag(146, 128);    // a quarter turn; the whole range is three quarters
    release(146, 128);
    EXPECT_THAT(told.take(), ElementsAre(about(0.5f + 1.0f / 3)));
}

TEST_F(Controls, aSlidersHandleFollowsTheMouse)
{
    auto handle = strip(10, 20, 1), panel = strip(400, 1, 400);
    CVerticalSlider gain({10, 10, 20, 130}, &told, 0, 10, 110, handle.get(), panel.get(), {10, 10});
    CHorizontalSlider pan({50, 10, 170, 30}, &told, 0, 50, 150, handle.get(), nullptr);
    CVerticalSlider nothing({0, 0, 0, 0}, &told, 0, 0, 0, nullptr, nullptr);
    for (CView* view : std::initializer_list<CView*>{&gain, &pan, &nothing})
        frame.addView(view);

    EXPECT_EQ(colourAt(frame.picture(), 15, 115), 1u);    // the handle is at the bottom
    EXPECT_EQ(colourAt(frame.picture(), 15, 50), 51u);    // elsewhere, the panel behind the slider shows
    press(15, 40);
    EXPECT_THAT(told.take(), IsEmpty());
    drag(15, 15);
    release(15, 15);
    EXPECT_THAT(told.take(), ElementsAre(about(0.25f)));
    EXPECT_EQ(colourAt(frame.picture(), 15, 85), 1u);

    press(60, 20);
    drag(90, 0);
    release(90, 0);
    frame.handle({CInput::wheel, {60, 20}, 0, 1});
    EXPECT_THAT(told.take(), ElementsAre(about(0.3f), about(0.31f)));
}

TEST_F(Controls, aClickOnAButtonIsReportedTwiceAtItsRelease)
{
    auto images = strip(20, 10, 2);
    CKickButton button({0, 0, 20, 10}, &told, 0, 10, images.get());
    frame.addView(&button);

    press(5, 5);
    EXPECT_EQ(colourAt(frame.picture(), 5, 5), 2u);
    drag(50, 50);
    EXPECT_EQ(colourAt(frame.picture(), 5, 5), 1u);
    release(50, 50);
    EXPECT_THAT(told.take(), IsEmpty());

    press(5, 5);
    EXPECT_THAT(told.take(), IsEmpty());
    release(6, 6);
    EXPECT_THAT(told.take(), ElementsAre(1, 0));
    EXPECT_EQ(colourAt(frame.picture(), 5, 5), 1u);
}

TEST_F(Controls, theListenerIsToldWhenAControlIsHeldAndReleased)
{
    constexpr float begun = Values::begun, ended = Values::ended;
    const auto idleFor = [&](std::chrono::milliseconds time) {
        for (auto end = std::chrono::steady_clock::now() + time; std::chrono::steady_clock::now() < end;) {
            editor.idle();
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
    };
    const auto turn = [&] { frame.handle({CInput::wheel, {120, 120}, 0, 1}); };
    auto knob = std::make_unique<CAnimKnob>(CRect{100, 100, 156, 156}, &told, 0, nullptr);
    frame.addView(knob.get());
    editor.show(frame);
    told.withEdits = true;

    press(120, 120);
    drag(120, 20);
    release(120, 20);
    EXPECT_THAT(told.take(), ElementsAre(begun, 0.5f, ended));

    turn();
    turn();
    idleFor(std::chrono::milliseconds(100));
    turn();
    EXPECT_THAT(told.take(), ElementsAre(begun, about(0.51f), about(0.52f), about(0.53f)));
    idleFor(std::chrono::milliseconds(700));    // an edit with the wheel ends after half a second
    EXPECT_THAT(told.take(), ElementsAre(ended));

    turn();
    press(120, 120);    // the press continues the gesture that the wheel began
    idleFor(std::chrono::milliseconds(700));
    release(120, 120);
    EXPECT_THAT(told.take(), ElementsAre(begun, about(0.54f), ended));

    press(120, 120);
    knob.reset();    // happens when the window closes
    EXPECT_THAT(told.take(), ElementsAre(begun, ended));
}
