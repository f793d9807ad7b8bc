#pragma once

#include "CoreSkel.h"
#include "Geometry.h"
#include "PanelDisplay.h"

// Computes where the glyphs of the character display are on the panel. The display has three kinds of cells,
// each with a sheet of glyphs: normal, highlighted, and large ones of twice the size. Besides the main grid,
// there is a strip with the controls' texts. The skin may move a slider's columns of the strip elsewhere, for
// instance below that slider.
class GlyphPlaces {
public:
    enum Kind { normal, highlighted, large, kinds };

    GlyphPlaces(const CoreSkel& panel, PanelDisplay& display);

    struct Size {
        int width, height;
    };
    Size glyphSize(int font, int kind) const;

    CRect grid() const { return main.area; }    // returns the area in which the display receives clicks

    struct Cell {
        int column, row;    // place in DISPLAYDATA, where the strip's rows follow the grid's rows
        CRect place;
    };
    std::vector<Cell> cells(int font, int kind) const;    // returns the cells of grid and strip, row by row
    // Returns the margins of grid and strip as small areas. Each area shows an empty glyph.
    std::vector<CRect> margins(int font) const;

private:
    struct Screen {
        CRect area;
        int left, right, top, bottom;    // margins in pixels; below 0 if there is no margin
    };
    struct Count {
        int columns, rows, stripColumns, stripRows;
    };
    struct Reserved {    // columns `first` to `end` - 1 of the strip, which the skin has moved to `place`
        int first, end;
        SkinPoint place;
    };

    CPoint stripPlace(int column, int glyphWidth) const;

    std::vector<Size> fonts;
    std::array<Count, kinds> counts;
    Screen main, strip;
    std::vector<Reserved> reserved;
};
