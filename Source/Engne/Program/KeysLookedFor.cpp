#include "KeysLookedFor.h"

#include <algorithm>

namespace {

thread_local KeysLookedFor* learning = nullptr;

std::string withoutNumber(std::string name)
{
    std::erase_if(name, [](char c) { return c >= '0' && c <= '9'; });
    return name;
}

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

KeysLookedFor::KeysLookedFor()
{
    learning = this;
}

KeysLookedFor::~KeysLookedFor()
{
    learning = nullptr;
}

void KeysLookedFor::add(const CoreAnsx& name)
{
    if (learning && !learning->names.contains(name.str()))
        learning->names.insert(withoutNumber(name.str()));
}

std::optional<KeysLookedFor::Slip> KeysLookedFor::firstSlip(const CoreNode& element) const
{
    constexpr size_t shortest = 3;    // shorter keys resemble too many words
    for (const CoreNode& child : element.getcn()) {
        const std::string name = withoutNumber(child.key());
        if (names.contains(name)) {
            if (const auto slip = firstSlip(child))
                return slip;
            continue;
        }
        const auto meant = std::ranges::find_if(
            names, [&](const std::string& known) { return known.size() >= shortest && isSlip(name, known); });
        if (meant != names.end())
            return Slip{child.gettx(), *meant};
    }
    return {};
}
