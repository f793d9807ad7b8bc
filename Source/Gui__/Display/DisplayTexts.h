#pragma once

#include "CoreAnsx.h"

#include <vector>

// Shortens a number to `width` characters by leaving out decimals, and the point if no decimal is left. The
// digits before the point always stay.
inline CoreAnsx shortNumber(const CoreAnsx& number, int width)
{
    const int point = number.AnsiPos(".") - 1;
    return point < 0 ? number : number.SubString(1, width > point + 1 ? width : point);
}

// Breaks a text into lines of at most `width` characters, between words if possible.
inline std::vector<CoreAnsx> linesOf(const CoreAnsx& text, size_t width)
{
    std::vector<CoreAnsx> lines;
    for (std::string rest = text.str() + ' '; !rest.empty();) {
        const size_t blank = rest.rfind(' ', width);
        const bool hasWord = blank != std::string::npos;
        lines.push_back(rest.substr(0, hasWord ? blank : width));
        rest.erase(0, hasWord ? blank + 1 : width);
    }
    return lines;
}

// Shortens a number to `width` characters if possible. Long numbers are given in thousands ("k"), millions
// ("M") or billions ("G").
inline CoreAnsx compactNumber(double value, int width)
{
    CoreAnsx text;
    for (const char* unit : {"", "k", "M", "G"}) {
        text.sprintf("%.2f", value);
        text = shortNumber(text, width - CoreAnsx(unit).Length()) + unit;
        if (text.Length() <= width)
            break;
        value /= 1000;
    }
    return text;
}

// Returns the text in upper case, including the accented letters of Latin-1.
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
