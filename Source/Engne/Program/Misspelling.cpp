/*
 * Finds the known word that is closest to a written one. probablyMeant compares the two in upper
 * case through differenceOf, whose result is also a rank: a smaller value of Difference is a
 * better match.
 */
#include "Misspelling.h"

#include <algorithm>

namespace {

std::string withoutBlanks(std::string_view text)
{
    std::string rest(text);
    std::erase(rest, ' ');
    return rest;
}

// How two words differ, the likelier slips first
enum Difference { none, blanks, swappedLetters, oneLetter, more };

Difference differenceOf(std::string_view written, std::string_view meant)
{
    if (written == meant)
        return none;
    if (withoutBlanks(written) == withoutBlanks(meant))
        return blanks;
    // Cuts off the common beginning, so that only the rests are compared. DELYA and DELAY leave YA
    // and AY, which are swapped letters; RNGE and RANGE leave NGE and ANGE, where one letter is
    // missing.
    const auto [different, other] = std::ranges::mismatch(written, meant);
    written.remove_prefix(different - written.begin());
    meant.remove_prefix(other - meant.begin());
    const auto sameBehind = [&](size_t a, size_t b) {
        return a <= written.size() && b <= meant.size() && written.substr(a) == meant.substr(b);
    };
    // sameBehind must come first: it makes sure that both rests have two letters to index.
    if (sameBehind(2, 2) && written[0] == meant[1] && written[1] == meant[0])
        return swappedLetters;
    return sameBehind(1, 1) || sameBehind(0, 1) || sameBehind(1, 0) ? oneLetter : more;
}

}

std::string withoutNumber(std::string text)
{
    std::erase_if(text, [](char c) { return c >= '0' && c <= '9'; });
    return text;
}

CoreAnsx probablyMeant(const CoreAnsx& written, const std::vector<CoreAnsx>& words)
{
    constexpr int shortest = 3;    // shorter words resemble too many others
    const CoreAnsx text = written.UpperCase();
    const std::string letters = withoutNumber(text.str());
    Difference least = more;
    CoreAnsx meant;
    for (const CoreAnsx& word : words) {
        const CoreAnsx candidate = word.UpperCase();
        const Difference difference = differenceOf(text, candidate);
        // A name with a number can't mean one that has the same letters and another number. LF01
        // can mean LFO1, as LF and LFO differ.
        const bool canBeMeant =
            difference <= blanks || (candidate.Length() >= shortest &&
                                     (letters == text.str() || letters != withoutNumber(candidate.str())));
        // On a tie, the earlier word stays.
        if (difference < least && canBeMeant) {
            least = difference;
            meant = word;
        }
    }
    return meant;
}
