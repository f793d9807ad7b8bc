#pragma once

#include "CoreAnsx.h"

#include <vector>

// A number in that many characters. Only decimals are cut, and the point with the last of them.
inline CoreAnsx shortNumber(const CoreAnsx& number, int width)
{
    const int point = number.AnsiPos(".") - 1;
    return point < 0 ? number : number.SubString(1, width > point + 1 ? width : point);
}

// Its lines, of at most that many characters. They break between words, where there are any.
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

// A value where nothing may be wider: a large one is told in thousands or millions.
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
