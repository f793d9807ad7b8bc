/*
 * Tests a button made of one or two pictures and a knob whose picture can be exchanged. Each
 * picture is filled with known colours, so the colour of one pixel tells which picture, or which
 * image of a strip, is on screen. The button tests also click on the visible picture and count
 * what reaches the listener.
 */
#include "CoreMakb.h"
#include "CoreMbut.h"
#include "PanelRig.h"

namespace {

struct Buttons : Panel, CControlListener {
    void valueChanged(CControl* control) override { clicked += control->getTag(); }
    long takeClicked() { return std::exchange(clicked, 0) / 2; }    // each click calls valueChanged twice

    long clicked = 0;
    std::unique_ptr<CBitmap> off = strip(20, 10, 2), on = plain(7, 20, 20), large = plain(8, 20, 30);
};

}

TEST_F(Buttons, showTheirOnPictureOnlyForTheValue1)
{
    const struct {
        CBitmap* second;
        int place;    // left edge of the second picture
        uint32_t colour;
    } cases[] = {{on.get(), 0, 7}, {on.get(), 30, 7}, {large.get(), 0, 8}, {nullptr, 0, 1}};
    // Without a second picture the first one stays, also for the value 1, and therefore colour 1
    // is expected throughout.
    for (auto [second, place, colourOfOn] : cases) {
        CoreMbut button(frame);
        button.addel(1, {0, 0}, this, off.get());
        if (second)
            button.addel(1, {double(place), 0}, this, second);
        for (double value : {0.0, 1.0, 0.999, 0.5, 1.0}) {
            button.setvl(value);
            // The click must land on the picture that shows: with its left edge at 30, the second
            // one is probed at 35.
            const int x = value == 1 ? place + 5 : 5;
            EXPECT_EQ(colour(x, 5), value == 1 ? colourOfOn : 1u);
            EXPECT_EQ(frame->getNbViews(), 1u);
            click(x, 5);
            EXPECT_EQ(takeClicked(), 1);
        }
    }
    EXPECT_EQ(frame->getNbViews(), 0u);
}

TEST(Knob, changesItsPictureAndKeepsItsValue)
{
    auto twenty = strip(10, 32, 20), five = strip(10, 32, 5);
    CoreFrme frame({0, 0, 100, 100}, nullptr, nullptr, nullptr, true);
    CoreMakb knob({0, 0, 10, 32}, nullptr, 1, twenty.get());
    frame.addView(&knob);
    knob.addel(five.get(), 7);
    knob.setValue(1);

    const struct {
        uint8_t graphic;
        bool changed;
        unsigned image;
    } cases[] = {{0, false, 20}, {7, true, 5}, {7, false, 5}, {3, true, 20}};
    // Value 1 shows the last image, so the colour equals the strip's number of images. Selecting
    // what already shows returns false, and the unknown number 3 brings back the first strip.
    for (auto [graphic, changed, image] : cases) {
        EXPECT_EQ(knob.setgr(graphic), changed);
        EXPECT_EQ(colourAt(frame.picture(), 5, 5), image);
    }

    const struct {
        int detents;
        float increment;
    } notches[] = {{0, 1.0f / 19}, {-1, 1.0f / 19}, {1, 1}, {2, 1}, {5, 0.25f}};
    // Below 1 the step follows from the strip: 20 images have 19 steps between them. Otherwise n
    // detents give 1 / (n - 1), so 5 give 0.25, and a single detent gives 1 instead of a division
    // by zero.
    for (auto [detents, increment] : notches) {
        knob.setwh(detents);
        EXPECT_EQ(knob.getWheelInc(), increment) << detents;
    }
}
