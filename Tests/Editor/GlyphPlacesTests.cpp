/*
 * Checks where the characters of the display and the margins around them are placed, in pixels.
 * Each test builds a panel with one font, combines it with the fixed dimensions of FakeDisplay and
 * compares the resulting rectangles. Rows 0 to 13 form the grid, and normal characters from row 14
 * on go to a strip on its right, unless a slider claims them.
 */
#include "FakeDisplay.h"
#include "GlyphPlaces.h"

#include <gmock/gmock.h>

namespace {

// A size of -1 leaves the choice to the defaults, which give normal cells of 6 by 12.
CoreSkel panelWithFont(short width, short height)
{
    CoreSkel panel;
    panel.model->fonts.init_(1);
    panel.model->fonts[0].width = width;
    panel.model->fonts[0].height = height;
    return panel;
}

CRect placeOf(const GlyphPlaces& places, int kind, int column, int row)
{
    for (const auto& cell : places.cells(0, kind))
        if (cell.column == column && cell.row == row)
            return cell.place;
    // An empty rectangle means that there is no such cell.
    return {};
}

}

TEST(GlyphPlaces, haveDefaultsForAPanelWithoutALayout)
{
    FakeDisplay display;
    const GlyphPlaces places(panelWithFont(-1, -1), display);

    EXPECT_EQ(placeOf(places, GlyphPlaces::normal, 3, 2), (CRect{212, 77, 218, 89}));
    // Large cells are twice as wide and high: 194 + 3 * 12 = 230 and 53 + 2 * 24 = 101.
    EXPECT_EQ(placeOf(places, GlyphPlaces::large, 3, 2), (CRect{230, 101, 242, 125}));
    EXPECT_EQ(placeOf(places, GlyphPlaces::normal, 2, 15), (CRect{607, 53, 613, 65})) << "in the strip";
    EXPECT_EQ(places.grid(), (CRect{194, 53, 542, 221}));

    size_t views = places.margins(0).size();
    EXPECT_EQ(views, 205u);
    for (int kind = 0; kind < GlyphPlaces::kinds; ++kind)
        views += places.cells(0, kind).size();
    EXPECT_EQ(views, 2350u);
}

TEST(GlyphPlaces, marginsSurroundTheGridWithoutGaps)
{
    FakeDisplay display;
    CoreSkel panel = panelWithFont(-1, -1);
    panel.layout[SkinLayout::displayLeft] = 10;
    double area = 0;
    // Starts inside out, so that the first margin replaces all four sides.
    CRect bounds{1000, 1000, 0, 0};
    for (const CRect& margin : GlyphPlaces(panel, display).margins(0))
        if (margin.left < 560) {    // the margins of the strip are further right
            area += margin.getWidth() * margin.getHeight();
            bounds = {std::min(bounds.left, margin.left), std::min(bounds.top, margin.top),
                      std::max(bounds.right, margin.right), std::max(bounds.bottom, margin.bottom)};
        }
    EXPECT_EQ(bounds, (CRect{184, 50, 548, 222}));
    // A gap or an overlap would make the sum differ from the outer rectangle less the grid of 348
    // by 168.
    EXPECT_EQ(area, bounds.getWidth() * bounds.getHeight() - 348 * 168);
}

TEST(GlyphPlaces, aSlidersTextIsPlacedByTheSkin)
{
    FakeDisplay display;
    CoreSkel panel = panelWithFont(8, 16);
    auto& slider = panel.model->sliders[5];
    slider.displayCharactersFirst = 3;
    slider.displayCharactersEnd = 6;
    slider.displayAdd = {100, 200};
    const GlyphPlaces places(panel, display);

    EXPECT_EQ(placeOf(places, GlyphPlaces::normal, 2, 14), (CRect{611, 41, 619, 57}));
    // Column 5 is the slider's third character and row 16 its third row: 100 + 2 * 8 = 116 and 200
    // + 2 * 16 = 232. Columns 2 and 6 lie just outside its range, as the end is exclusive, and
    // stay in the strip.
    EXPECT_EQ(placeOf(places, GlyphPlaces::normal, 5, 16), (CRect{116, 232, 124, 248}));
    EXPECT_EQ(placeOf(places, GlyphPlaces::normal, 6, 14), (CRect{643, 41, 651, 57}));
}
