#pragma once

#include <string_view>

// The editor's characters, as bitmaps of 6 by 12 pixels: Latin-1, and the symbols of the character display.
// The symbols are a scroll bar, arrows and the like at the codes 6 to 19, a full block at 20, and blocks that
// are 5 to 1 pixels wide at 21 to 25.
namespace Glyphs {

inline constexpr int width = 6, height = 12;
inline constexpr int symbols = 6, symbolCount = 14, fullBlock = 20;
inline constexpr char arrowLeft = 10, arrowRight = 11, tick = 14;

bool lit(unsigned char code, int x, int y);    // returns whether a pixel of a character is set

// A sheet is a picture with glyphs one below the other. The character display relies on their order. The
// sheet for highlighted text lacks the symbols 6 to 19.
inline constexpr std::string_view sheet = " ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz1234567890"
                                          "*+-:.<>;|^/\xA7()\"_'!#,`&?@%"
                                          "\x19\x18\x17\x16\x15\x14"
                                          "\x06\x07\x08\x09\x0A\x0B\x0C\x0D\x0E\x0F\x10\x11\x12\x13";
static_assert(sheet.size() == 108);
inline constexpr std::string_view highlightedSheet = sheet.substr(0, 94);

}
