#pragma once

#include "CoreAnsx.h"

#include <array>

// A font of the character display: how many cells a character takes, and where each code's glyph is in the
// font's strip of pictures. A code without a glyph shows the first glyph, the blank.
class CoreDsfn {
public:
    CoreDsfn(int dx, int dy) : dx(dx), dy(dy) {}

    void setrs(uint8_t code, int glyph);
    int getrs(uint8_t code) const { return glyphs[code]; }
    // Returns where the middle of a character's glyph is in the strip, from 0 to 1.
    double getrw(uint8_t code) const { return (glyphs[code] + 0.5) * scale; }
    int getre() const { return highest + 1; }    // returns how many glyphs the strip has

    // Return the width and the height of a character, in cells
    int getdx() const { return dx; }
    int getdy() const { return dy; }

private:
    const int dx, dy;
    std::array<int, 256> glyphs{};
    int highest = 0;
    double scale = 1;
};

// Turns a value from 0 to 1 into a bar of blocks. The last block can be partly filled, in `steps` steps.
class CoreDsbr {
public:
    CoreDsbr(int cells, int steps, int fullCode) : cells(cells), steps(steps), fullCode(fullCode) {}

    CoreAnsx getvl(double value) const;    // returns the bar's characters, without trailing blanks
    int getch() const { return cells; }    // returns how many cells a full bar takes

private:
    int cells, steps, fullCode;
};
