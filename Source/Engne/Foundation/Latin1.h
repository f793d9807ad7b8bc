#pragma once

#include <string>
#include <string_view>

// Text is Latin-1, a byte a character. What that lacks stands in it as its UTF-8 bytes.
void appendCharacter(std::string& text, char32_t character);
std::string fromUtf8(std::string_view text);    // bytes that are no UTF-8 stay
std::string toUtf8(std::string_view text);      // as names of files are on disk
