#include "CoreSkin.h"

#include <gtest/gtest.h>

namespace {

struct Size {
    int width = 0, height = 0;
};

struct Place {
    std::string what;
    int left, top, right, bottom;

    bool overlaps(const Place& other) const
    {
        return left < other.right && other.left < right && top < other.bottom && other.top < bottom;
    }
};

struct ShippedSkin : testing::Test {
    // Returns the size that the picture file's header gives, or no size if the skin lacks the picture.
    Size sizeOf(const CoreAnsx& picture) const
    {
        const auto file = skin.getfs()->open_(picture);
        const std::string header = file ? file->rest().substr(0, 24) : "";
        if (header.size() < 24)
            return {};
        const auto number = [&](int at) { return (header[at + 2] & 255) << 8 | (header[at + 3] & 255); };
        return {number(16), number(20)};
    }

    void add(const std::string& what, int x, int y, int width, int height)
    {
        EXPECT_GT(width * height, 0) << what;
        places.push_back({what, x, y, x + width, y + height});
    }

    CoreSkin skin{std::make_shared<CorePool>(), RESOURCES "Skins/Graphite"};
    const CoreSkel& panel = *skin.getsk();
    const CoreSkmd::CoreSkmo& model = *panel.model;
    std::vector<Place> places;
};

}

TEST_F(ShippedSkin, everyElementHasItsPictureAndOverlapsNoOther)
{
    const SkinLayout& layout = panel.layout;
    const Size whole = sizeOf(panel.background);
    EXPECT_EQ(whole.width, 900);
    add("display", layout[SkinLayout::displayX], layout[SkinLayout::displayY], 58 * 6, 14 * 12);

    int reserved = 0;
    for (int i = 0; i < 10; ++i) {
        const CoreSkmd::CorePrlc& slider = model.sliders[i];
        const std::string name = "slider " + std::to_string(i);
        const Size picture = sizeOf(slider.graphics[0]);
        const int width = slider.area.right - slider.area.left, height = slider.area.bottom - slider.area.top;
        EXPECT_EQ(picture.width, width) << name;
        add(name, slider.area.left, slider.area.top, width, height);
        if (!slider.knobMode) {
            EXPECT_EQ(slider.height + picture.height, height) << name;
            continue;
        }
        EXPECT_EQ(picture.height, 101 * height) << name;
        // The display has a strip with the controls' texts. Each knob's text begins at one of these columns.
        static constexpr int columns[] = {0, 7, 13, 19, 26, 32, 38, 44};
        EXPECT_EQ(slider.displayCharactersFirst, columns[i]);
        reserved = slider.displayCharactersEnd;
        add(name + "'s text", slider.displayAdd.x, slider.displayAdd.y, 5 * 6, 3 * 12);
    }
    EXPECT_EQ(reserved, 49);

    for (int i = 0; i < 4; ++i) {
        const CoreSkmd::CoreMtlc& meter = model.meters[i];
        const Size strip = sizeOf(meter.ledImage);
        ASSERT_EQ(meter.leds.size(), 25u);
        EXPECT_TRUE(meter.levelGiven);
        EXPECT_EQ(meter.leds[1].level, -46);
        EXPECT_EQ(meter.leds[24].level, 0);
        EXPECT_EQ(strip.height, 25 * 168);
        add("meter " + std::to_string(i), meter.led.x, meter.led.y, strip.width, 168);
    }

    const Size overload = sizeOf(panel.overflowLedImage), bypassed = sizeOf(panel.bypassLedImage);
    const Size bypass = sizeOf(panel.bypassButtonImage);
    add("overload", layout[SkinLayout::overflowLedX], layout[SkinLayout::overflowLedY], overload.width,
        overload.height / layout[SkinLayout::overflowLedFrames]);
    add("bypassed", layout[SkinLayout::bypassLedX], layout[SkinLayout::bypassLedY], bypassed.width,
        bypassed.height);
    add("bypass", panel.bypassButton.x, panel.bypassButton.y, bypass.width, bypass.height / 2);
    EXPECT_EQ(sizeOf(panel.bypassLedOffImage).height, bypassed.height);

    constexpr int glyphs[] = {108, 94, 108}, heights[] = {12, 12, 24};
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(sizeOf(skin.getfn(0, i)).height, glyphs[i] * heights[i]) << i;

    for (size_t i = 0; i < places.size(); ++i) {
        const Place& place = places[i];
        EXPECT_TRUE(place.left >= 0 && place.top >= 0 && place.right <= whole.width &&
                    place.bottom <= whole.height)
            << place.what;
        for (size_t j = 0; j < i; ++j)
            EXPECT_FALSE(place.overlaps(places[j])) << place.what << " and " << places[j].what;
    }
}
