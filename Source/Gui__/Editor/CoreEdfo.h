#pragma once

#include "Controls.h"
#include "CoreBitm.h"
#include "CoreFrme.h"
#include "CoreSkin.h"
#include "GlyphPlaces.h"

#include <deque>

// The character display on the panel. Each cell is a view that shows one glyph of a sheet, in each of the
// skin's fonts; one font at a time is to be seen.
class CoreEdfo {
public:
    CoreEdfo(const CoreSkin& skin, PanelDisplay& display, CoreBitm& pictures, CorePpwr* effect);

    void open(CoreSptr<CoreFrme> onFrame, int font);    // the font that will be needed first
    void updte(int font);    // what the display shows now; under the frame's `changingViews`
    void close();

private:
    struct Sheet {
        CBitmap* glyphs = nullptr;
        int count = 0;
    };
    struct Cell {
        int index;    // of its value in the display's data
        CMovieBitmap view;
    };
    struct Font {
        std::array<Sheet, GlyphPlaces::kinds> sheets;
        std::deque<Cell> cells;
        std::deque<CMovieBitmap> margins;
    };

    void build(int font);
    void show(CMovieBitmap& view, CBitmap* glyphs);
    void hide(Font& font);

    const GlyphPlaces places;
    CorePpwr* const effect;
    CoreCnst::DISPLAYDATA data;
    std::vector<Font> fonts;

    CoreSptr<CoreFrme> frame;    // while open
    int shownFont = -1;
};
