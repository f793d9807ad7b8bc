#pragma once

#include "CoreAnsx.h"

#include <array>

// A font of the character display: how many cells a character takes, and where each code's glyph stands in
// the font's strip of pictures. A code without a glyph shows the first one, the blank.
class CoreDsfn {
public:
    CoreDsfn(int dx, int dy) : dx(dx), dy(dy) {}

    void setrs(uint8_t code, int glyph);
    int getrs(uint8_t code) const { return glyphs[code]; }
    // The middle of the glyph, as a fraction of the strip.
    double getrw(uint8_t code) const { return (glyphs[code] + 0.5) * scale; }
    int getre() const { return highest + 1; }    // glyphs in the strip

    int getdx() const { return dx; }
    int getdy() const { return dy; }

private:
    const int dx, dy;
    std::array<int, 256> glyphs{};
    int highest = 0;
    double scale = 1;
};

// Draws a value from 0 to 1 as a bar of blocks, each in several steps.
class CoreDsbr {
public:
    CoreDsbr(int cells, int steps, int fullCode) : cells(cells), steps(steps), fullCode(fullCode) {}

    CoreAnsx getvl(double value) const;    // no longer than it needs to be
    int getch() const { return cells; }

private:
    int cells, steps, fullCode;
};
