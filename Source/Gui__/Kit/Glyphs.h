#pragma once

#include <string_view>

// The characters of the editor: Latin-1 in cells of 6 by 12 hard pixels, and the symbols of the character
// display: a scroll bar and arrows at 6 to 19, a full block at 20, and at 21 to 25 blocks that are a sixth
// shorter each.
namespace Glyphs {

inline constexpr int width = 6, height = 12;
inline constexpr int symbols = 6, symbolCount = 14, fullBlock = 20;
inline constexpr char arrowLeft = 10, arrowRight = 11, tick = 14;

bool lit(unsigned char code, int x, int y);

// The character display names its glyphs by their place in a sheet. Highlighted text has no symbols.
inline constexpr std::string_view sheet = " ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz1234567890"
                                          "*+-:.<>;|^/\xA7()\"_'!#,`&?@%"
                                          "\x19\x18\x17\x16\x15\x14"
                                          "\x06\x07\x08\x09\x0A\x0B\x0C\x0D\x0E\x0F\x10\x11\x12\x13";
static_assert(sheet.size() == 108);
inline constexpr std::string_view highlightedSheet = sheet.substr(0, 94);

}
