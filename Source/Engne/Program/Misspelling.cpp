#include "Misspelling.h"

#include <algorithm>

namespace {

// Returns whether the words differ by a single wrong, missing or extra letter, or by two neighbouring letters
// that are swapped.
bool isSlip(std::string_view written, std::string_view meant)
{
    const auto [different, other] = std::ranges::mismatch(written, meant);
    written.remove_prefix(different - written.begin());
    meant.remove_prefix(other - meant.begin());
    const auto sameBehind = [&](size_t a, size_t b) {
        return a <= written.size() && b <= meant.size() && written.substr(a) == meant.substr(b);
    };
    return sameBehind(1, 1) || sameBehind(0, 1) || sameBehind(1, 0) ||
           (sameBehind(2, 2) && written[0] == meant[1] && written[1] == meant[0]);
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
    const auto find = [&](auto isMeant) {
        const auto word = std::ranges::find_if(
            words, [&](const CoreAnsx& candidate) { return isMeant(candidate.UpperCase()); });
        return word == words.end() ? CoreAnsx() : *word;
    };
    if (const CoreAnsx same = find([&](const CoreAnsx& word) { return word == text; }); same != "")
        return same;
    return find([&](const CoreAnsx& word) {
        const std::string letters = withoutNumber(text.str());
        return word.Length() >= shortest && isSlip(text, word) &&
               (letters == text.str() || letters != withoutNumber(word.str()));
    });
}
