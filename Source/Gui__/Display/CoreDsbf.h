#pragma once

#include "CoreBlnk.h"
#include "CoreDsch.h"
#include "CoreDsfn.h"
#include "CoreSmph.h"
#include "CoreSptr.h"
#include "PanelRecords.h"

// The character display's screen: a grid of cells, the second area's rows under those of the main one.
//
// Every font shares the grid. Font 0 is the plain one, 1 its highlighted form, 2 twice as large, and 3 marks
// cells that nobody has written. Places are columns and rows of the font in question.
//
// One thread draws. Others read what it published last, in which blinking goes on.
class CoreDsbf {
public:
    static constexpr int fontCount = 4;

    CoreDsbf(CoreSptr<CoreBlnk> blink, int width, int height, int secondWidth, int secondHeight);

    // `x` is a column of cells, rounded up to the font's grid. What doesn't fit is cut, or wraps.
    void write(const CoreAnsx& text, int x, int y, int font, bool blink = false, bool wrap = false);
    void clear(int font, int x, int y, int width, int height);    // blanks of that font

    // At the cursor, which is in cells
    void setxy(int column, int row);
    void writc(char character, int font, bool blink, bool wrap);
    void print(const CoreAnsx& text, int font, bool blink, bool wrap);
    void prnln(const CoreAnsx& text, int font, bool blink);    // wraps, and starts a new line
    int carrt(int lines);                                      // starts a line further down; its row
    void scrll();                                              // the main area, by one row

    int getdx(int font) const { return width / fonts[font].getdx(); }
    int getdy(int font) const { return height / fonts[font].getdy(); }
    int getax(int font) const { return secondWidth / fonts[font].getdx(); }
    int getay(int font) const { return secondHeight / fonts[font].getdy(); }
    const CoreDsfn& getfn(int font) const { return fonts[font]; }

    const CoreDsch* read_(int font, int x, int y) const;    // null where another font stands
    double readr(int font, int x, int y) const;             // its CoreDsfn::getrw, below 0 for none
    // The first and last column of the font's text that holds a place; -1 for none.
    void selct(int font, int x, int y, int& first, int& last) const;

    // What others see
    void publish();
    double shown(int font, int x, int y) const;      // as readr
    void fill(CoreCnst::DISPLAYDATA& data) const;    // all of it, as layOut laid it out
    void layOut(CoreCnst::DISPLAYDATA& data) const;

private:
    using Cells = std::vector<CoreDsch>;

    const CoreDsch* find(const Cells& cells, int font, int x, int y) const;
    double render(const Cells& cells, int font, int x, int y) const;

    const CoreSptr<CoreBlnk> blink;
    const int width, height, secondWidth, secondHeight;
    std::array<CoreDsfn, fontCount> fonts;
    Cells cells;    // row by row
    int cursorX = 0, cursorY = 0;

    mutable CoreSmph publishing;
    Cells published;
};
