#pragma once

#include <string>
#include <string_view>

// Appends a character to a Latin-1 text: as one byte, or as its UTF-8 bytes if Latin-1 lacks it.
void appendCharacter(std::string& text, char32_t character);
// Converts UTF-8 to Latin-1. Characters that Latin-1 lacks, and bytes that aren't UTF-8, stay as they are.
std::string fromUtf8(std::string_view text);
std::string toUtf8(std::string_view text);    // converts Latin-1 to UTF-8; keeps what is UTF-8 already

// Convert between little-endian UTF-16 and UTF-8, and keep byte order marks.
std::string utf16ToUtf8(std::string_view text);
std::string utf8ToUtf16(std::string_view text);
