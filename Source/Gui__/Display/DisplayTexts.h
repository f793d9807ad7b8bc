#pragma once

#include "CoreAnsx.h"

// A number in that many characters. Only decimals are cut, and the point with the last of them.
inline CoreAnsx shortNumber(const CoreAnsx& number, int width)
{
    const int point = number.AnsiPos(".") - 1;
    return point < 0 ? number : number.SubString(1, width > point + 1 ? width : point);
}

// All of Latin-1's letters.
inline CoreAnsx capitals(const CoreAnsx& text)
{
    constexpr char sharpS = '\xdf', firstAccent = '\xe0', lastAccent = '\xfe', division = '\xf7';
    constexpr int toCapital = 'A' - 'a';
    std::string capitals = text.UpperCase().str();
    for (char& c : capitals)
        if (c == sharpS)
            c = 'S';
        else if (c >= firstAccent && c <= lastAccent && c != division)
            c = static_cast<char>(c + toCapital);
    return capitals;
}
