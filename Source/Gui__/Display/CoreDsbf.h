#pragma once

#include "CoreBlnk.h"
#include "CoreDsch.h"
#include "CoreDsfn.h"
#include "CoreSmph.h"
#include "CoreSptr.h"
#include "PanelRecords.h"

// The character display's screen: a grid of cells. The upper rows are the main area. The rows below are the
// second area: a strip with the controls' texts.
//
// All fonts share the grid. Font 0 is plain, 1 highlighted, 2 twice as large, and 3 marks cells in which no
// character begins. Unless stated otherwise, columns and rows count characters of the given font.
//
// A single thread draws, and publishes the screen after each pass. Other threads read the published screen.
class CoreDsbf {
public:
    static constexpr int fontCount = 4;

    CoreDsbf(CoreSptr<CoreBlnk> blink, int width, int height, int secondWidth, int secondHeight);

    // Writes a text from column `x` on. `x` counts cells, and is rounded up to a whole character of the font.
    // Text that doesn't fit into the row is cut off, or with `wrap` continues in the next line.
    void write(const CoreAnsx& text, int x, int y, int font, bool blink = false, bool wrap = false);
    // Fills an area with blanks. The caller must not pass font 2, whose characters are larger than a cell.
    void clear(int font, int x, int y, int width, int height);

    // The cursor: writc, print and prnln write there, and advance it.
    void setxy(int column, int row);    // only moves the cursor; column and row count cells
    void writc(char character, int font, bool blink, bool wrap);
    void print(const CoreAnsx& text, int font, bool blink, bool wrap);
    void prnln(const CoreAnsx& text, int font, bool blink);    // writes with `wrap`, then starts a new line
    // Moves the cursor to the start of the line that is `lines` further down, and returns its row. Scrolls
    // the main area if necessary.
    int carrt(int lines);
    void scrll();    // scrolls the main area up by one row

    // Return the columns and rows of the main area (getdx, getdy), and of the second area (getax, getay)
    int getdx(int font) const { return width / fonts[font].getdx(); }
    int getdy(int font) const { return height / fonts[font].getdy(); }
    int getax(int font) const { return secondWidth / fonts[font].getdx(); }
    int getay(int font) const { return secondHeight / fonts[font].getdy(); }

    const CoreDsfn& getfn(int font) const { return fonts[font]; }

    const CoreDsch* read_(int font, int x, int y) const;    // null if no character of this font is there
    // Returns where the glyph at x, y is in the font's strip of pictures, from 0 to 1, or −1 if no character
    // of this font is there.
    double readr(int font, int x, int y) const;
    // Finds the first and last column of the text in this font at x, y. Both are −1 if there is none.
    void selct(int font, int x, int y, int& first, int& last) const;

    // The published screen. publish is for the thread that draws; any thread may call the others.
    void publish();
    double shown(int font, int x, int y) const;        // does what readr does, on the published screen
    void fill(CoreCnst::DISPLAYDATA& data) const;      // copies the published screen; call layOut first
    void layOut(CoreCnst::DISPLAYDATA& data) const;    // sets the sizes of `data` and of its areas

private:
    using Cells = std::vector<CoreDsch>;

    const CoreDsch* find(const Cells& cells, int font, int x, int y) const;
    double render(const Cells& cells, int font, int x, int y) const;

    const CoreSptr<CoreBlnk> blink;
    const int width, height, secondWidth, secondHeight;
    std::array<CoreDsfn, fontCount> fonts;
    Cells cells;    // all cells, row by row
    int cursorX = 0, cursorY = 0;

    mutable CoreSmph publishing;
    Cells published;
};
