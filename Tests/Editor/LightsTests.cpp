#include "CoreMbit.h"
#include "PanelRig.h"

namespace {

struct Lights : Panel {
    // Returns a group with lights in the colours 1, 2, 3…, each `step` pixels further right than the last.
    std::unique_ptr<CoreMbit> group(int count, int step)
    {
        auto group = std::make_unique<CoreMbit>(count, frame);
        for (int i = 0; i < count; ++i) {
            pictures.push_back(plain(i + 1));
            group->addel(i, 0, {double(step * i), 0}, pictures.back().get());
        }
        return group;
    }
    std::vector<std::unique_ptr<CBitmap>> pictures;
};

}

TEST_F(Lights, aValueLightsOneElement)
{
    const struct {
        int count;
        double value;
        int lit;
    } cases[] = {{4, 1, 3},          {4, 7, 3},    {4, -0.2, 0}, {4, 0.25, 1}, {4, 0.3, 1},
                 {4, 0.499999, 1},   {2, 0.49, 0}, {2, 0.5, 1},  {4, NAN, 1},    // NAN keeps the old light
                 {22, 15 / 22.0, 15}};
    for (int step : {0, 12})    // lights at one place, or side by side
        for (auto [count, value, lit] : cases) {
            auto lights = group(count, step);
            lights->setvl(0.3);
            lights->setvl(value);
            EXPECT_EQ(frame->getNbViews(), 1u);
            EXPECT_EQ(colour(step * lit + 5, 5), unsigned(lit + 1)) << value << " of " << count;
        }
    EXPECT_EQ(frame->getNbViews(), 0u);
}

TEST_F(Lights, haveViewsOfTheirOwnIfTheirPlacesDiffer)
{
    auto red = plain(1), green = plain(2), blue = plain(3);
    CoreMbit lights(3, frame);
    lights.addel(0, 0, {0, 0}, red.get());
    lights.addel(1, 0, {0, 0}, green.get());
    lights.addel(2, 0, {0, 20}, blue.get());
    lights.setvl(0);
    EXPECT_EQ(colour(5, 5), 1u);
    lights.setvl(1);
    EXPECT_EQ(colour(5, 5), 0u);
    EXPECT_EQ(colour(5, 25), 3u);
    lights.show_(1);
    EXPECT_EQ(colour(5, 5), 2u);
    EXPECT_EQ(colour(5, 25), 3u);
}

TEST_F(Lights, aStripShowsTheImageOfItsValue)
{
    auto images = strip(10, 10, 10);
    CoreMbit upright(1, frame), inverted(1, frame);
    upright.addes(10, 0, {0, 0}, images.get());
    inverted.addes(10, 0, {20, 0}, images.get(), true);

    EXPECT_TRUE(upright.setvl(0.4));
    EXPECT_FALSE(upright.setvl(0.4));
    EXPECT_FALSE(inverted.setvl(0.4));
    EXPECT_EQ(colour(5, 5), 5u);
    EXPECT_EQ(colour(25, 5), 6u);
    EXPECT_FLOAT_EQ(inverted.getvl(), 0.55f);
}

TEST_F(Lights, moveToTheFrontWhenTheyAreAddedAgain)
{
    auto red = plain(1), cover = plain(9);
    CoreMbit light(1, frame);
    light.addes(1, 0, {0, 0}, red.get());
    CView panel({0, 0, 50, 50});
    panel.setBackground(cover.get());
    frame->addView(&panel);
    EXPECT_EQ(colour(5, 5), 9u);
    light.readd();
    EXPECT_EQ(colour(5, 5), 1u);
}
