#include "CoreDsfn.h"

#include <algorithm>

void CoreDsfn::setrs(uint8_t code, int glyph)
{
    glyphs[code] = glyph;
    highest = std::max(highest, glyph);
    scale = 1.0 / getre();
}

CoreAnsx CoreDsbr::getvl(double value) const
{
    const double share = value < 1 ? std::max(value, 0.0) : 1;    // a NaN fills the bar
    const int filled = static_cast<int>(cells * steps * share);

    std::string bar(filled / steps, static_cast<char>(fullCode));
    if (const int rest = filled % steps; rest > 0)
        bar += static_cast<char>(fullCode + steps - rest);
    return bar;
}
