#include "CBitmap.h"
#include "Glyphs.h"
#include "TemporaryFolder.h"

#include <fstream>
#include <gtest/gtest.h>
#include <iterator>

namespace {

std::string png(int number)
{
    TemporaryFolder folder;
    EXPECT_TRUE(Picture::builtIn(number)->writePng(folder / "x.png"));
    std::ifstream file(folder / "x.png", std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

}

TEST(Pictures, areDecodedFromMemoryUnlessTheyAreDamaged)
{
    const std::string whole = png(203);
    auto picture = Picture::decode(whole.data(), whole.size());
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->width(), 20);
    EXPECT_EQ(picture->pixel(10, 9), 0xFFFFFFFF);
    EXPECT_EQ(picture->pixel(0, 0), 0u);

    std::string huge = whole;
    huge.replace(16, 8, std::string("\0\0\x7F\xFF\0\0\x7F\xFF", 8));
    for (const std::string& broken : {std::string(), whole.substr(0, 20), whole.substr(0, whole.size() / 2),
                                      huge, std::string("GIF89a") + whole})
        EXPECT_FALSE(Picture::decode(broken.data(), broken.size())) << broken.size();
}

TEST(Pictures, areBuiltIntoThePlugIn)
{
    const struct {
        int number, width, height;
    } cases[] = {{0, 0, 0},      {98, 18, 18},    {100, 900, 300}, {104, 17, 36}, {200, 6, 1296},
                 {201, 6, 1128}, {202, 12, 2592}, {203, 20, 20},   {300, 0, 0},   {401, 0, 0}};
    for (auto [number, width, height] : cases) {
        CBitmap bitmap(number);
        EXPECT_EQ(bitmap.getWidth(), width) << number;
        EXPECT_EQ(bitmap.getHeight(), height) << number;
    }
}

TEST(Pictures, theFontSheetHasEveryGlyphInItsPlace)
{
    auto sheet = Picture::builtIn(200);
    const struct {
        int glyph;
        unsigned char code;
    } cases[] = {{0, ' '},  {1, 'A'},  {27, 'a'}, {53, '1'}, {62, '0'}, {63, '*'},
                 {74, 167}, {87, '%'}, {88, 25},  {93, 20},  {94, 6},   {107, 19}};
    for (auto [glyph, code] : cases)
        for (int y = 0; y < 12; ++y)
            for (int x = 0; x < 6; ++x)
                ASSERT_EQ(sheet->pixel(x, glyph * 12 + y) != 0, Glyphs::lit(code, x, y)) << glyph;
}
