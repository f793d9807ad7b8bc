#include "GlyphPlaces.h"

#include <algorithm>

namespace {

constexpr int cellWidth = 6, cellHeight = 12;    // default size of a glyph; the display's size is based on it
constexpr int gridWidth = 58 * cellWidth;        // the same for every font and number of columns

CRect rectangle(double left, double top, double width, double height)
{
    return {left, top, left + width, top + height};
}

}

GlyphPlaces::GlyphPlaces(const CoreSkel& panel, PanelDisplay& display)
{
    for (const CoreSkmd::CoreFelc& font : panel.model->fonts)
        fonts.push_back(
            {font.width < 0 ? cellWidth : font.width, font.height < 0 ? cellHeight : font.height});
    for (int kind = 0; kind < kinds; ++kind) {
        const int columns = display.getdx(kind);    // row length in DISPLAYDATA, which also limits the strip
        counts[kind] = {columns, display.getdy(kind), std::min(columns, display.getax(kind)),
                        display.getay(kind)};
    }

    using Layout = SkinLayout;
    const auto given = [&](Layout::Index index, int otherwise) {
        return panel.layout[index] < 0 ? otherwise : panel.layout[index];
    };
    const Count& count = counts[normal];
    main = {rectangle(given(Layout::displayX, 194), given(Layout::displayY, 53), gridWidth,
                      count.rows * cellHeight),
            given(Layout::displayLeft, 6), given(Layout::displayRight, 6), given(Layout::displayTop, 3),
            given(Layout::displayBottom, 1)};
    strip = {rectangle(given(Layout::displayAddX, 595), given(Layout::displayAddY, 41),
                       count.stripColumns * cellWidth, count.stripRows * cellHeight),
             given(Layout::displayAddLeft, 3), given(Layout::displayAddRight, 3),
             given(Layout::displayAddTop, 2), -1};

    for (const CoreSkmd::CorePrlc& slider : panel.model->sliders)
        if (slider.displayCharactersFirst >= 0)
            reserved.push_back(
                {slider.displayCharactersFirst, slider.displayCharactersEnd, slider.displayAdd});
}

GlyphPlaces::Size GlyphPlaces::glyphSize(int font, int kind) const
{
    const int scale = kind == large ? 2 : 1;
    return {fonts[font].width * scale, fonts[font].height * scale};
}

CPoint GlyphPlaces::stripPlace(int column, int glyphWidth) const
{
    for (const Reserved& columns : reserved)
        if (column >= columns.first && column < columns.end)
            return CPoint(columns.place.x + (column - columns.first) * glyphWidth, columns.place.y);
    return {strip.area.left + column * glyphWidth, strip.area.top};
}

std::vector<GlyphPlaces::Cell> GlyphPlaces::cells(int font, int kind) const
{
    const Size glyph = glyphSize(font, kind);
    const Count& count = counts[kind];
    std::vector<Cell> cells;
    const auto add = [&](int column, int row, const CPoint& place) {
        cells.push_back({column, row, rectangle(place.x, place.y, glyph.width, glyph.height)});
    };

    for (int row = 0; row < count.rows; ++row)
        for (int column = 0; column < count.columns; ++column)
            add(column, row, {main.area.left + column * glyph.width, main.area.top + row * glyph.height});

    for (int row = 0; row < count.stripRows; ++row)
        for (int column = 0; column < count.stripColumns; ++column) {
            const CPoint top = stripPlace(column, glyph.width);
            add(column, count.rows + row, {top.x, top.y + row * glyph.height});
        }
    return cells;
}

std::vector<CRect> GlyphPlaces::margins(int font) const
{
    const Size glyph = glyphSize(font, normal);
    std::vector<CRect> margins;
    const auto surround = [&](const Screen& screen, int columns, int rows) {
        const CRect& area = screen.area;
        const auto aboveAndBelow = [&](double left, double width) {
            margins.push_back(rectangle(left, area.top - screen.top, width, screen.top));
            if (screen.bottom >= 0)
                margins.push_back(rectangle(left, area.bottom, width, screen.bottom));
        };
        for (int row = 0; row < rows; ++row) {
            const double top = area.top + row * glyph.height;
            margins.push_back(rectangle(area.left - screen.left, top, screen.left, glyph.height));
            margins.push_back(rectangle(area.right, top, screen.right, glyph.height));
        }
        for (int column = 0; column < columns; ++column)
            aboveAndBelow(area.left + column * glyph.width, glyph.width);
        aboveAndBelow(area.left - screen.left, screen.left);
        aboveAndBelow(area.right, screen.right);
    };
    surround(main, counts[normal].columns, counts[normal].rows);
    surround(strip, counts[normal].stripColumns, counts[normal].stripRows);
    return margins;
}
