#pragma once

#include "Files.h"
#include "Sound.h"

#include <cmath>
#include <regex>

inline std::string makersPage()
{
    return readFile(PAGES "Makers.md").value();
}

// Returns a script of all commands on the page. Each XML document on the page goes into the file that is
// named before it.
inline std::string scriptOf(const std::string& page)
{
    const std::regex block("(?:`([^`]*)`:\n\n)?```(bash|xml)\n([^`]*)```");
    std::string script = "set -euo pipefail\ncmake() { :; }    # it has built all that\n";
    for (std::sregex_iterator found(page.begin(), page.end(), block), end; found != end; ++found) {
        const std::string file = (*found)[1], text = (*found)[3];
        script += (*found)[2] == "xml"
                      ? "cat >" + file + " <<'END OF DOCUMENT'\n" + text + "END OF DOCUMENT\n"
                      : text;
    }
    return script;
}

// Returns the largest difference between the levels of two recordings, in decibels, over all moments of 96
// samples in which the first one is louder than -60 dB.
inline double distance(const Sound& a, const Sound& b)
{
    constexpr long moment = 96;
    const auto levelAt = [](const Sound& sound, long from) {
        double peak = 0;
        for (long i = from; i < from + moment; ++i)
            peak = std::max(peak, std::abs(sound.left[i]));
        return 20 * std::log10(peak);
    };
    double furthest = 0;
    for (long i = 0; i + moment < std::min(a.frames(), b.frames()); i += moment)
        if (levelAt(a, i) > -60)
            furthest = std::max(furthest, std::abs(levelAt(a, i) - levelAt(b, i)));
    return furthest;
}
