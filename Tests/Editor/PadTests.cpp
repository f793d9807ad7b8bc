#include "CorePdxy.h"
#include "PanelRig.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

namespace {

auto about(float value)
{
    return testing::FloatNear(value, 1e-5f);
}

struct Pad : Panel, CControlListener {
    void valueChanged(CControl* control) override { all.push_back({control->getTag(), control->getValue()}); }
    void controlBeginEdit(CControl*) override { ++held; }
    void controlEndEdit(CControl*) override { --held; }
    std::vector<std::pair<long, float>> told() { return std::exchange(all, {}); }

    void open(std::vector<MAPLOC> anchors)
    {
        description.area = {10, 20, 110, 120};
        description.sliderX = 1;
        description.sliderY = 2;
        description.mapSliderX = 3;
        description.mapSliderY = 4;
        description.anchors = std::move(anchors);
        pad = std::make_unique<CorePdxy>(description, this, handle.get(), panel.get());
        frame->addView(pad.get());
    }

    std::vector<std::pair<long, float>> all;
    int held = 0;
    CorePdlc description;
    std::unique_ptr<CBitmap> handle = plain(7, 20, 10), panel = plain(1, 200, 200);
    std::unique_ptr<CorePdxy> pad;
};

}

TEST_F(Pad, aDragMovesBothControlsAndTheMappedOnes)
{
    open({{60, 45, 0.8, 0.25}});
    press(45, 60);
    EXPECT_THAT(told(), ElementsAre(Pair(1, about(0.35f)), Pair(2, about(0.4f)), Pair(3, about(0.57179f)),
                                    Pair(4, about(0.17868f))));
    EXPECT_EQ(held, 4);
    move(60, 45);    // the pointer is on the anchor
    EXPECT_THAT(told(), ElementsAre(Pair(1, 0.5f), Pair(2, 0.25f), Pair(3, 0.8f), Pair(4, 0.25f)));
    move(300, -5);    // a quick drag leaves the area
    EXPECT_THAT(told(), ElementsAre(Pair(1, 1), Pair(2, 0), Pair(3, 1), Pair(4, 0)));
    move(40, 50, kLButton | kRButton);    // a second button ends the drag
    move(60, 45);
    EXPECT_THAT(told(), IsEmpty());
    EXPECT_EQ(held, 0);
}

TEST_F(Pad, aCornerOverridesAnAnchorAtTheSamePlace)
{
    open({{110, 120, 0.5, 0.5}});
    press(115, 122);    // outside the pad's area, but on its handle
    EXPECT_THAT(told(), ElementsAre(Pair(1, 1), Pair(2, 1), Pair(3, 1), Pair(4, 1)));
}

TEST_F(Pad, onlyTheEngineMovesTheHandle)
{
    open({});
    pad->setvl(0, 0.255f);
    pad->setvl(1, 1);
    EXPECT_EQ(colour(35, 119), 7u);
    EXPECT_EQ(colour(35 - 11, 119), 1u);
    EXPECT_EQ(colour(35 + 9, 119), 7u);

    press(90, 40);
    EXPECT_THAT(told(), ElementsAre(Pair(1, about(0.8f)), Pair(2, about(0.2f))));
    pad->setDirty();
    EXPECT_EQ(colour(90, 40), 1u);
    EXPECT_EQ(held, 2);
    release(290, 40);
    EXPECT_EQ(held, 0);
    move(80, 40, 0);
    EXPECT_THAT(told(), IsEmpty());
}
