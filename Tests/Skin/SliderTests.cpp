#include "CoreSkmo.h"

#include <gmock/gmock.h>

using namespace CoreSkmd;

TEST(SliderSteps, valueMovesToTheNearestAndSelectsItsItem)
{
    struct Case {
        int steps;
        bool reversed;
        double position, value;    // position of the control, and value for the host
        int item;
    };
    for (const Case& c : {Case{3, false, 0.2, 0.0, 10},
                          {3, true, 0.2, 1.0, 12},
                          {5, false, 0.7, 0.75, 13},
                          {5, true, 0.7, 0.25, 11},
                          {1, false, 0.9, 0.0, 10},
                          {1, true, 0.9, 1.0, 10},
                          {-1, false, 0.9, 0.9, 10},
                          {-1, true, 0.75, 0.25, 10}}) {
        SCOPED_TRACE(testing::Message() << c.steps << " steps, reversed " << c.reversed);
        CorePrlc slider;
        slider.quantizeSteps[0] = c.steps;
        slider.reversed = c.reversed;
        slider.sequence = 10;

        EXPECT_DOUBLE_EQ(cnvsl(slider, c.position), c.value);
        EXPECT_EQ(slider.stateAt(c.value), c.item);
    }
}

// In single precision, the position of a step can be slightly too low or too high. It must still select the
// step's item.
TEST(SliderSteps, everyStepKeepsItsItem)
{
    for (int steps = 2; steps <= 64; ++steps)
        for (int step = 0; step < steps; ++step) {
            CorePrlc slider;
            slider.quantizeSteps[0] = steps;
            slider.sequence = 0;
            EXPECT_EQ(slider.stateAt(static_cast<float>(step) / (steps - 1)), step);
        }
}

TEST(SliderSteps, belongToTheSelectedGraphicByItsNumber)
{
    CorePrlc slider;
    slider.graphicNumbers = {0, 2, 5};
    slider.quantizeSteps = {-1, 3, 4};

    std::vector<int> steps;
    for (const int number : {0, 1, 2, 5, 255}) {
        slider.selectedGraphic = static_cast<uint8_t>(number);
        steps.push_back(slider.steps());
    }
    EXPECT_THAT(steps, testing::ElementsAre(-1, -1, 3, 4, -1));
}
