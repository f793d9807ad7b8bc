/*
 * Formats values for display and as keys, cuts and pads text, replaces and splits it, and looks up
 * list entries. A text of "0" stands for no value in several of these methods, which is why they
 * test for it beside the empty text. Widths count bytes, not characters. The splitting methods add
 * to the caller's vector without clearing it.
 */
#include "CoreButl.h"

#include "NoValue.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

// Keeps the beginning, so lpad_ too loses the end of a text that is too long: "12345" at width 3
// gives "123".
std::string cut(const CoreAnsx& text, int width)
{
    return text.str().substr(0, std::max(width, 0));
}

std::string fills(int count, char fill)
{
    // A negative count would become a huge length, so callers may pass a width minus a longer
    // text.
    return std::string(std::max(count, 0), fill);
}

int nearestNumber(double value, int count, const CoreAnsx* list)
{
    // Needs at least one entry. Only a strictly smaller distance replaces the choice, so on a tie
    // the earlier entry wins: 5 in the list 4, 6 gives index 0.
    int nearest = 0;
    for (int i = 1; i < count; ++i)
        if (std::fabs(list[i].ToDouble() - value) < std::fabs(list[nearest].ToDouble() - value))
            nearest = i;
    return nearest;
}

}

CoreAnsx CoreButl::disps(const CoreAnsx& value)
{
    return hasValue(value) ? value : CoreAnsx("0 ");
}

CoreAnsx CoreButl::getnv(const CoreAnsx& value)
{
    return value == "0" || value.Trim() == "" ? CoreAnsx(sCnull) : value;
}

CoreAnsx CoreButl::getky(const CoreAnsx& name)
{
    return name == "0" ? CoreAnsx() : name.Trim().UpperCase();
}

CoreAnsx CoreButl::getby(double bytes)
{
    static constexpr const char* units[] = {"B", "kB", "MB", "GB", "TB", "PB", "EB"};
    size_t unit = 0;
    // Stops at the last unit however large the number is. 1536 is divided once and gives "1.5 kB".
    for (; bytes >= 1024 && unit + 1 < std::size(units); ++unit)
        bytes /= 1024;
    return CoreAnsx().sprintf("%.1f", bytes) + " " + units[unit];
}

CoreAnsx CoreButl::order(double value, double offset)
{
    // Zeros fill the text to 20 characters: 12.5 becomes "000000012.5000000000". The order holds
    // only if the sums are not negative and stay below 10^9, and if all keys to be compared use
    // the same offset.
    return CoreAnsx().sprintf("%020.10f", value + offset);
}

CoreAnsx CoreButl::safes(const char* buffer, int size)
{
    return size < 1 ? CoreAnsx() : CoreAnsx(buffer, static_cast<long>(strnlen(buffer, size)));
}

CoreAnsx CoreButl::sbstr(const CoreAnsx& text, int start, int count)
{
    // Positions count from 1, and smaller ones are raised to it.
    start = std::max(start, 1);
    if (start > text.Length())
        return " ";
    return text.SubString(start, count < 1 ? text.Length() : count);
}

CoreAnsx CoreButl::lpad_(const CoreAnsx& text, int width, char fill)
{
    const std::string kept = cut(text, width);
    return fills(width - static_cast<int>(kept.size()), fill) + kept;
}

CoreAnsx CoreButl::rpad_(const CoreAnsx& text, int width, char fill)
{
    // Here a width of 0 or less keeps the whole text, while lpad_ and cpad_ return an empty one.
    if (width <= 0)
        return text;
    const std::string kept = cut(text, width);
    return kept + fills(width - static_cast<int>(kept.size()), fill);
}

CoreAnsx CoreButl::cpad_(const CoreAnsx& text, int width, char fill)
{
    const std::string kept = cut(text, width);
    const int missing = width - static_cast<int>(kept.size());
    // An odd blank goes to the left: "ab" at width 5 gets two fill characters in front and one
    // behind.
    return fills((missing + 1) / 2, fill) + kept + fills(missing / 2, fill);
}

CoreAnsx CoreButl::getcn(const CoreAnsx& text, int width)
{
    const CoreAnsx trimmed = text.Trim();
    // A text wider than the width stays uncut and gets no blanks.
    return fills((width - trimmed.Length()) / 2, ' ') + trimmed;
}

CoreAnsx CoreButl::rplce(const CoreAnsx& text, const CoreAnsx& what, const CoreAnsx& by)
{
    std::string replaced = text.str();
    // An empty search text would be found at each position without end.
    if (what.Length() == 0)
        return text;
    // The search goes on behind the inserted text, so replacing "a" by "aa" ends.
    for (size_t at = replaced.find(what); at != std::string::npos; at = replaced.find(what, at + by.Length()))
        replaced.replace(at, what.Length(), by.str());
    return replaced;
}

void CoreButl::spltb(const CoreAnsx& text, const CoreAnsx& separator, std::vector<CoreAnsx>& parts)
{
    const std::string& whole = text.str();
    size_t start = 0;
    // Without a separator the whole text is the only part. Empty parts are kept: "a,,b" split at
    // "," gives "a", "" and "b".
    if (separator.Length() > 0)
        for (size_t end; (end = whole.find(separator, start)) != std::string::npos;
             start = end + separator.Length())
            parts.push_back(whole.substr(start, end - start));
    parts.push_back(whole.substr(start));
}

void CoreButl::split(const CoreAnsx& text, const CoreAnsx& separator, std::vector<CoreAnsx>& pieces)
{
    // With a blank as separator, the added blank ends the last piece, so "a b" gives both "a" and
    // "b".
    std::string rest = text.str() + " ";
    for (size_t end; separator.Length() > 0 && (end = rest.find(separator)) != std::string::npos;) {
        const CoreAnsx piece = CoreAnsx(rest.substr(0, end + 1)).Trim();
        if (piece == "")
            return;
        pieces.push_back(piece);
        rest.erase(0, end + 1);
    }
}

int CoreButl::getci(const CoreAnsx& value, int count, const CoreAnsx* list, bool numeric, bool minusOne)
{
    // A numeric lookup in a list with entries always finds one, however far away, so minusOne
    // matters only for text and empty lists.
    if (numeric && count > 0)
        return nearestNumber(value.ToDouble(), count, list);
    // Texts match regardless of case and surrounding blanks; among equal entries the first wins.
    for (int i = 0; i < count; ++i)
        if (list[i].Trim().UpperCase() == value.Trim().UpperCase())
            return i;
    return minusOne ? -1 : 0;
}
