#pragma once

#include "CoreSkel.h"
#include "Geometry.h"
#include "PanelDisplay.h"

// Where the glyphs of the character display stand on the panel. The display has three kinds of cells, with a
// sheet of glyphs each: normal, highlighted, and large ones of twice the size. Beside its main grid it has a
// strip with the controls' texts, and a slider may have its columns of that under itself.
class GlyphPlaces {
public:
    enum Kind { normal, highlighted, large, kinds };

    GlyphPlaces(const CoreSkel& panel, PanelDisplay& display);

    struct Size {
        int width, height;
    };
    Size glyphSize(int font, int kind) const;

    CRect grid() const { return main.area; }    // that clicks go by

    struct Cell {
        int column, row;    // in the display's data, where the strip's rows follow those of the grid
        CRect place;
    };
    std::vector<Cell> cells(int font, int kind) const;    // row by row
    std::vector<CRect> margins(int font) const;           // around both; each shows an empty glyph

private:
    struct Screen {
        CRect area;
        int left, right, top, bottom;    // margins; below 0: none
    };
    struct Count {
        int columns, rows, stripColumns, stripRows;
    };
    struct Reserved {    // columns of the strip that a slider has to itself
        int first, end;
        SkinPoint place;
    };

    CPoint stripPlace(int column, int glyphWidth) const;

    std::vector<Size> fonts;
    std::array<Count, kinds> counts;
    Screen main, strip;
    std::vector<Reserved> reserved;
};
