#include "Latin1.h"

#include <algorithm>

namespace {

bool continues(char byte)
{
    return (byte & 0xC0) == 0x80;
}

// Returns the number of bytes of the text's first character; 0 if it isn't UTF-8.
size_t sizeInUtf8(std::string_view text)
{
    const auto first = static_cast<unsigned char>(text[0]);
    if (first < 0x80)
        return 1;
    const size_t size = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
    const std::string_view rest = text.substr(1, size - 1);
    return first >= 0xC2 && first < 0xF5 && rest.size() == size - 1 && std::ranges::all_of(rest, continues)
               ? size
               : 0;
}

void appendUtf8(std::string& text, char32_t character)
{
    const auto continuation = [&](int shift) {
        return static_cast<char>(0x80 | ((character >> shift) & 0x3F));
    };
    if (character < 0x80) {
        text += static_cast<char>(character);
    } else if (character < 0x800) {
        text += static_cast<char>(0xC0 | (character >> 6));
    } else {
        if (character < 0x10000) {
            text += static_cast<char>(0xE0 | (character >> 12));
        } else {
            text += static_cast<char>(0xF0 | (character >> 18));
            text += continuation(12);
        }
        text += continuation(6);
    }
    if (character >= 0x80)
        text += continuation(0);
}

}

void appendCharacter(std::string& text, char32_t character)
{
    if (character < 0x100)
        text += static_cast<char>(character);
    else
        appendUtf8(text, character);
}

std::string fromUtf8(std::string_view text)
{
    if (text.find('\xC2') == text.npos && text.find('\xC3') == text.npos)
        return std::string(text);
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        const bool inLatin1 =
            (text[i] == '\xC2' || text[i] == '\xC3') && i + 1 < text.size() && continues(text[i + 1]);
        result += inLatin1 ? static_cast<char>(text[i] << 6 | (text[i + 1] & 0x3F)) : text[i];
        i += inLatin1;
    }
    return result;
}

std::string toUtf8(std::string_view text)
{
    std::string result;
    while (!text.empty()) {
        const size_t size = sizeInUtf8(text);
        if (size > 0)
            result += text.substr(0, size);
        else
            appendUtf8(result, static_cast<unsigned char>(text[0]));
        text.remove_prefix(std::max<size_t>(size, 1));
    }
    return result;
}

std::string utf16ToUtf8(std::string_view text)
{
    const auto unitAt = [&](size_t i) -> char32_t {
        return i + 1 < text.size()
                   ? static_cast<unsigned char>(text[i]) | static_cast<unsigned char>(text[i + 1]) << 8
                   : 0;
    };
    std::string result;
    for (size_t i = 0; i + 1 < text.size(); i += 2) {
        char32_t character = unitAt(i);
        if (const char32_t next = unitAt(i + 2); character >> 10 == 0x36 && next >> 10 == 0x37) {
            character = 0x10000 + ((character & 0x3FF) << 10 | (next & 0x3FF));    // a surrogate pair
            i += 2;
        }
        appendUtf8(result, character);
    }
    return result;
}

std::string utf8ToUtf16(std::string_view text)
{
    std::string result;
    const auto append = [&](char32_t unit) {
        result += static_cast<char>(unit);
        result += static_cast<char>(unit >> 8);
    };
    while (!text.empty()) {
        const size_t size = std::max<size_t>(sizeInUtf8(text), 1);
        char32_t character = static_cast<unsigned char>(text[0]);
        if (size > 1)
            character &= 0x7F >> size;
        for (const char byte : text.substr(1, size - 1))
            character = character << 6 | (byte & 0x3F);
        if (character < 0x10000) {
            append(character);
        } else {
            append(0xD800 | (character - 0x10000) >> 10);
            append(0xDC00 | (character & 0x3FF));
        }
        text.remove_prefix(size);
    }
    return result;
}
