#include "CoreSkmo.h"

#include <gmock/gmock.h>

using namespace CoreSkmd;

TEST(SliderDetents, theValueMovesToTheNearestDetentAndSelectsItsButton)
{
    struct Case {
        int detents;
        bool reversed;
        double position, value;    // position of the control, and value for the host
        int button;
    };
    for (const Case& c : {Case{3, false, 0.2, 0.0, 10},
                          {3, true, 0.2, 1.0, 12},
                          {5, false, 0.7, 0.75, 13},
                          {5, true, 0.7, 0.25, 11},
                          {1, false, 0.9, 0.0, 10},
                          {1, true, 0.9, 1.0, 10},
                          {-1, false, 0.9, 0.9, 10},
                          {-1, true, 0.75, 0.25, 10}}) {
        SCOPED_TRACE(testing::Message() << c.detents << " detents, reversed " << c.reversed);
        CorePrlc slider;
        slider.detentsOfGraphic[0] = c.detents;
        slider.reversed = c.reversed;
        slider.sequence = 10;

        EXPECT_DOUBLE_EQ(cnvsl(slider, c.position), c.value);
        EXPECT_EQ(slider.stateAt(c.value), c.button);
    }
}

// In single precision, the position of a detent can be slightly too low or too high. It must still select the
// detent's program button.
TEST(SliderDetents, everyDetentKeepsItsButton)
{
    for (int detents = 2; detents <= 64; ++detents)
        for (int detent = 0; detent < detents; ++detent) {
            CorePrlc slider;
            slider.detentsOfGraphic[0] = detents;
            slider.sequence = 0;
            EXPECT_EQ(slider.stateAt(static_cast<float>(detent) / (detents - 1)), detent);
        }
}

TEST(SliderDetents, belongToTheSelectedGraphicByItsNumber)
{
    CorePrlc slider;
    slider.graphicNumbers = {0, 2, 5};
    slider.detentsOfGraphic = {-1, 3, 4};

    std::vector<int> detents;
    for (const int number : {0, 1, 2, 5, 255}) {
        slider.selectedGraphic = static_cast<uint8_t>(number);
        detents.push_back(slider.detents());
    }
    EXPECT_THAT(detents, testing::ElementsAre(-1, -1, 3, 4, -1));
}
