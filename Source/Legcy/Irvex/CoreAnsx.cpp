/*
 * Converts between text and numbers, and cuts, trims and changes the case of text. Fractions are
 * written and read in one shared C locale, so the decimal point stays a point whatever the host
 * has set.
 */
#include "CoreAnsx.h"

#include <algorithm>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <locale.h>

namespace {

locale_t cLocale()
{
    static const locale_t locale = newlocale(LC_ALL_MASK, "C", nullptr);
    return locale;
}

std::string formatted(const char* format, auto... values)
{
    // uselocale switches only the calling thread, so other threads keep their locale. The host's
    // locale has to be back in place before this function returns.
    const locale_t hosts = uselocale(cLocale());
    // The first pass only measures: 2.5 with "%.*f" and two decimals gives 4, for "2.50". The
    // second pass also needs room for the closing zero.
    std::string text(std::snprintf(nullptr, 0, format, values...), '\0');
    std::snprintf(text.data(), text.size() + 1, format, values...);
    uselocale(hosts);
    return text;
}

}

std::string_view trimmed(std::string_view text)
{
    while (!text.empty() && isWhiteSpace(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && isWhiteSpace(text.back()))
        text.remove_suffix(1);
    return text;
}

CoreAnsx::CoreAnsx(const char* source) : text(source ? source : "") {}

CoreAnsx::CoreAnsx(const char* bytes, long count) : text(bytes, count) {}

CoreAnsx::CoreAnsx(int number) : text(std::to_string(number)) {}

CoreAnsx::CoreAnsx(long number) : text(std::to_string(number)) {}

CoreAnsx::CoreAnsx(double number) : text(formatted("%G", number)) {}

CoreAnsx CoreAnsx::UpperCase() const
{
    std::string upper = text;
    for (char& c : upper)
        c = upperCase(c);
    return upper;
}

CoreAnsx CoreAnsx::LowerCase() const
{
    std::string lower = text;
    for (char& c : lower)
        if (c >= 'A' && c <= 'Z')
            c += 'a' - 'A';
    return lower;
}

CoreAnsx CoreAnsx::SubString(int start, int count) const
{
    // For "abcdef", start 3 and count 2 give first = 2 and the result "cd". substr shortens a
    // count that runs past the end.
    const size_t first = std::max(start, 1) - 1;
    if (first >= text.size() || count <= 0)
        return {};
    return text.substr(first, count);
}

int CoreAnsx::AnsiPos(const CoreAnsx& part) const
{
    return static_cast<int>(text.find(part.text) + 1);    // 0 if absent, as npos + 1 is 0
}

int CoreAnsx::ToInt() const
{
    // A long is wider than an int here, so "3000000000" is first read whole and then limited to
    // 2147483647.
    return static_cast<int>(std::clamp<long>(std::strtol(c_str(), nullptr, 10), INT_MIN, INT_MAX));
}

double CoreAnsx::ToDouble() const
{
    return strtod_l(c_str(), nullptr, cLocale());
}

CoreAnsx& CoreAnsx::sprintf(const char* format, double value)
{
    text = formatted(format, value);
    return *this;
}

CoreAnsx CoreAnsx::_FloatToStrF(double value, int, int, int decimals)
{
    return formatted("%.*f", decimals, value);
}
