/*
 * Checks how text written to a CoreDsbf turns into glyph values in its cells, and how a CoreDsbr
 * turns a number into bar characters. The screen tests build a fresh screen with makeScreen, write
 * to it and read cells back by font, column and row. They share the clock variable secondsNow,
 * which makeScreen resets, so a test must build its screen before it sets a time. A frame needs
 * layOut first, and fill sees writes only after publish.
 */
#include "DeskRig.h"

namespace {

double secondsNow = 0.5;

CoreDsbf makeScreen(int height = 14, int secondHeight = 3)
{
    // If CoreBlnk reads its clock while it is built, it gets 0, whatever time an earlier test
    // left.
    secondsNow = 0;
    auto blink = std::make_shared<CoreBlnk>([] { return secondsNow; });
    secondsNow = 0.5;
    return CoreDsbf(blink, 58, height, 49, secondHeight);
}

}

TEST(Screen, charactersAreMappedToTheirGlyphs)
{
    CoreDsbf screen = makeScreen();
    struct Case {
        int font;
        char character;
        double glyph, count;
    };
    // A cell holds the middle of its glyph's share: 'A' is glyph 1 of 108 in font 0, so 1.5 / 108.
    // Glyph 0, as for '=', still gives 0.5 / 108 and not -1.
    for (const auto& [font, character, glyph, count] : {Case{0, 'A', 1, 108},
                                                        {1, 'A', 1, 94},
                                                        {0, '0', 62, 108},
                                                        {0, ':', 66, 108},
                                                        {0, '\xa7', 74, 108},
                                                        {0, '%', 87, 108},
                                                        {1, 20, 93, 94},
                                                        {0, 19, 107, 108},
                                                        {1, 19, 0, 94},
                                                        {0, '=', 0, 108}}) {
        screen.write(character, 5, 2, font);
        EXPECT_DOUBLE_EQ(screen.readr(font, 5, 2), (glyph + 0.5) / count) << int(character);
        EXPECT_EQ(screen.readr(3, 5, 2), -1);
    }
    EXPECT_EQ(screen.readr(3, 0, 0), 0.5);    // a cell that was never written
    EXPECT_EQ(screen.readr(0, 58, 0), -1);
}

TEST(Screen, lettersLoseTheirAccents)
{
    CoreDsbf screen = makeScreen();
    // The literal is split because the escape \xdf would take the following e as a further hex
    // digit.
    screen.write("Gr\xf6\xdf"
                 "e, \xc9t\xe9, 5 \xb5s",
                 0, 0, 0);
    screen.write("Grose, Ete, 5 us", 0, 1, 0);
    for (int column = 0; column < 16; ++column)
        EXPECT_EQ(screen.readr(0, column, 0), screen.readr(0, column, 1)) << column;
}

TEST(Screen, longTextIsCutOrWrapsAndScrollsOnlyTheMainArea)
{
    CoreDsbf screen = makeScreen();
    screen.write("AB", 57, 0, 0);
    screen.write("CD", 57, 4, 0, false, true);
    EXPECT_EQ(textOf(screen, 0, 57, 0, 1), "A");
    EXPECT_EQ(screen.readr(0, 0, 1), -1);
    EXPECT_EQ(textOf(screen, 0, 0, 5, 1), "D");

    screen.write("strip", 0, 14, 0);
    // Row 13 ends the main area, so wrapping there scrolls it: E moves up to row 12 and F lands on
    // row 13.
    screen.write("EF", 57, 13, 0, false, true);
    EXPECT_EQ(textOf(screen, 0, 57, 12, 1), "E");
    EXPECT_EQ(textOf(screen, 0, 0, 13, 2), "F~");
    EXPECT_EQ(textOf(screen, 0, 0, 14, 5), "strip");

    screen.write("Ab", 3, 1, 2);    // column 3 is rounded up to the grid of font 2
    // Column 3 becomes 4, which is cell 2 of font 2, since its cells are two columns wide.
    EXPECT_TRUE(screen.read_(2, 2, 1) && screen.read_(2, 3, 1));
    int first, last;
    screen.selct(0, 2, 14, first, last);
    EXPECT_EQ(std::pair(first, last), std::pair(0, 4));
}

// Other threads read the last published screen. Its text must still blink.
TEST(Screen, aFrameHasAllFontsOfThePublishedScreen)
{
    CoreDsbf screen = makeScreen();
    CoreCnst::DISPLAYDATA data;
    screen.layOut(data);
    EXPECT_EQ(data.values.size(), 3190u);

    screen.write("A", 3, 16, 0, true);
    screen.write("B", 4, 2, 2);
    screen.fill(data);
    EXPECT_EQ(data.values[data.cell(0, 3, 16)], -1);
    screen.publish();
    // The blinking A shows at 0.5 s and gives way to glyph 0 at 1.5 s, without another publish.
    for (const double seconds : {0.5, 1.5}) {
        secondsNow = seconds;
        screen.fill(data);
        EXPECT_DOUBLE_EQ(data.values[data.cell(0, 3, 16)], seconds < 1 ? 1.5 / 108 : 0.5 / 108);
        for (int font = 0; font < 4; ++font)
            for (int row = 0; row < data.areas[font].rows; ++row)
                for (int column = 0; column < data.areas[font].columns; ++column)
                    ASSERT_EQ(data.values[data.cell(font, column, row)], screen.shown(font, column, row))
                        << font << " " << column << " " << row;
    }
    EXPECT_DOUBLE_EQ(data.values[data.cell(2, 2, 2)], 2.5 / 108);
}

TEST(Screen, barsFillInSteps)
{
    const CoreDsbr bar(4, 6, 20);
    // Four cells of six steps make 24. For 0.99, 23.76 is cut to 23: three full cells and five
    // steps, character 20 + 6 - 5 = 21.
    for (const auto& [value, text] : std::map<double, std::string>{{-2, ""},
                                                                   {0, ""},
                                                                   {0.125, "\x17"},
                                                                   {0.5, "\x14\x14"},
                                                                   {0.99, "\x14\x14\x14\x15"},
                                                                   {7.5, "\x14\x14\x14\x14"}})
        EXPECT_EQ(bar.getvl(value).str(), text) << value;
    // NaN is kept out of the map because it has no order and cannot be a valid key.
    EXPECT_EQ(bar.getvl(std::nan("")).Length(), 4);
}
