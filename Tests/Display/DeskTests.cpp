#include "DeskRig.h"

using testing::ElementsAre;

namespace {

struct Desk : DisplayRig {
    explicit Desk(const std::string& skinElements = {}) : DisplayRig(skinElements), desk(parts()) {}
    std::string text(int font, int column, int row, int length)
    {
        return textOf(*desk.buffer, font, column, row, length);
    }
    DisplayDesk desk;
};

}

TEST(Desk, theSkinSizesTheDisplay)
{
    struct Case {
        const char* elements;
        int columns, rows, stripRows;
    };
    for (const auto& [elements, columns, rows, stripRows] :
         {Case{"", 58, 14, 3},
          {"<DISPLAYMINICHARSX>64</DISPLAYMINICHARSX><DISPLAYMINICHARSY>10</DISPLAYMINICHARSY>", 64, 10, 0},
          {"<DISPLAYMINICHARSX>-5</DISPLAYMINICHARSX><DISPLAYMINICHARSY>2</DISPLAYMINICHARSY>", 58, 14, 3}}) {
        Desk rig(std::string("<GLOBAL>") + elements + "</GLOBAL>");
        EXPECT_EQ(rig.desk.dimX, columns);
        EXPECT_EQ(rig.desk.dimY, rows);
        EXPECT_EQ(rig.desk.dimAddY, stripRows);
    }
}

TEST(Desk, buttonsReactToClicksOnTheirText)
{
    Desk rig;
    EXPECT_EQ(rig.desk.drbtn(10, 3, "EDIT", 13, 3), 14);
    EXPECT_EQ(rig.text(0, 10, 3, 4), "EDIT");
    EXPECT_EQ(rig.desk.drbtn(10, 3, "EDIT", 14, 3), 0);
    EXPECT_EQ(rig.text(1, 10, 3, 4), "EDIT");
    EXPECT_TRUE(rig.desk.drtbt(50, 0, " ALL ", "CATEG", false, 56, 0));
    EXPECT_FALSE(rig.desk.drtbt(50, 0, " ALL ", "CATEG", true, 57, 0));
    EXPECT_EQ(rig.text(1, 50, 0, 7), ".CATEG ");
}

TEST(Desk, parametersAreNamedAndDrawn)
{
    Desk rig;
    auto& engine = *rig.engine;
    engine.bools(Property::parameterIsShown, 4) = engine.bools(Property::parameterIsShown, 6) = true;
    engine.texts(Property::parameterLabel, 4) = "Drive";
    engine.texts(Property::parameterControl, 4) = "3";
    engine.texts(Property::parameterUnit, 4) = "dB";
    engine.doubles(Property::parameterValue, 4) = engine.doubles(Property::parameterBar, 4) = 0.5;
    engine.texts(Property::parameterFunction, 6) = "Saturation";

    rig.desk.drprm(29, 2, 0, 1, false, false);
    EXPECT_EQ(rig.text(1, 29, 2, 1), "3");
    EXPECT_EQ(rig.text(0, 29, 2, 12), "~ DRIVE:    ");
    EXPECT_EQ(rig.text(0, 41, 2, 15), "\x14\x14 0.5000 dB   ");
    rig.desk.drprm(0, 3, 0, 1, true, true);
    EXPECT_EQ(rig.text(1, 0, 3, 12), "3 DRIVE     ");
    rig.desk.drprm(0, 3, 2, 1, true, true);    // there is no third parameter
    EXPECT_EQ(rig.text(0, 0, 3, 29), std::string(29, ' '));

    EXPECT_EQ(rig.desk.prtmx(0), 2);
    EXPECT_EQ(rig.desk.prtmx(1), -1);
    EXPECT_EQ(rig.desk.getpp(1, true), 6);
    EXPECT_EQ(rig.desk.getpp(-1, true), -1);
    EXPECT_EQ(rig.desk.getpn(6), "<Satu..>");
    engine.takeWritten();
    EXPECT_EQ(rig.desk.prmsw(4, true), 6);    // wraps around from the lowest shown parameter to the highest
    EXPECT_THAT(engine.takeWritten(), ElementsAre(ran(Property::swapParameters, At(6, 4))));
}

// When a value doesn't fit, only its decimals may be cut off.
TEST(Desk, aValueThatDoesntFitOnlyLosesDecimals)
{
    struct Case {
        double value;
        const char *before, *behind, *shown;
    };
    for (const auto& [value, before, behind, shown] : {Case{0.5, "", "", "0.5000"},
                                                       {12.5, "", "Hz", "12.5Hz"},
                                                       {100, "", "Hz", "100Hz "},
                                                       {20000, "", "Hz", "20000Hz"},
                                                       {20000, "", "", "20000 "},
                                                       {-123456, "~", "ms", "~-123456ms"}}) {
        Desk rig;
        rig.engine->bools(Property::parameterIsShown, 0) = true;
        rig.engine->doubles(Property::parameterValue, 0) = value;
        rig.engine->texts(Property::parameterPrefix, 0) = before;
        rig.engine->texts(Property::parameterSuffix, 0) = behind;
        rig.engine->texts(Property::parameterLabel, 0) = "Gr\xf6\xdf"
                                                         "e";
        rig.desk.drprm(0, 0, 0, 1, false, false);
        EXPECT_EQ(rig.text(0, 0, 0, 6), "GR\xd6SE:");
        const std::string expected = shown;
        EXPECT_EQ(rig.text(0, 13, 0, static_cast<int>(expected.size())), expected);
    }
}

TEST(Desk, shortensNamesAndSetsBits)
{
    for (const auto& [name, shortened] : std::map<std::string, std::string>{
             {"Mix", "Mix"}, {"Dry Level", "DryLv"}, {"Threshold", "Thrsh"}, {"Gain In", "Gainn"}})
        EXPECT_EQ(DisplayDesk::getds(name, 5), shortened);

    struct Case {
        short value, bitValue, bit, offset, mode, result;
    };
    for (const auto& [value, bitValue, bit, offset, mode, result] : {Case{5, 1, 1, 0, 1, 7},
                                                                     {7, 1, 1, 0, 1, 7},
                                                                     {7, 1, 1, 0, 0, 5},
                                                                     {105, 0, 0, 100, 1, 104},
                                                                     {5, 1, 1, 0, -1, 7},
                                                                     {7, 1, 1, 0, -1, 5},
                                                                     {5, 1, 1, 0, 2, 5}})
        EXPECT_EQ(DisplayDesk::binst(value, bitValue, bit, offset, mode), result) << value << " " << mode;
}

// The display selects a menu entry by an index for each level, and reads its name. Only after that does
// `menuEntryIsLeaf` describe this entry.
TEST(Desk, theProgramMenuHasTheLibrarysTree)
{
    Desk rig;
    auto& engine = *rig.engine;
    const auto depth = [&] {
        return engine.getbi(Property::menuIndex, At(0)) < 0   ? 0
               : engine.getbi(Property::menuIndex, At(1)) < 0 ? 1
                                                              : 2;
    };
    engine.ints.live[Property::menuCount] = [&](auto) {
        return depth() == 0 ? 2 : depth() == 1 && engine.getbi(Property::menuIndex, At(0)) == 0 ? 1 : 0;
    };
    engine.texts.live[Property::menuEntry] = [&](auto) -> CoreAnsx {
        engine.bools[Property::menuEntryIsLeaf] = depth() == 2;
        return depth() == 2 ? "7 - Plate" : engine.getbi(Property::menuIndex, At(0)) == 0 ? "REV" : "EMP";
    };
    engine.texts[Property::menuLabel] = "Reverbs";
    const CoreDsmn& menu = *rig.desk.menuGroup.getmn(0);
    rig.desk.scanm(DisplayDesk::libraryIds, *rig.desk.menuGroup.getmn(0));
    CoreCnst::CorePmcd table;
    ASSERT_EQ(menu.pushd(&table, "", ""), 5);
    EXPECT_STREQ(table.items[1].text, "Reverbs (REV)");
    EXPECT_STREQ(table.items[2].text, "7 - Plate");
    EXPECT_EQ(table.items[2].parent, 1);

    engine.texts[Property::menuDocument] =
        "<SETUP><NODE><CATEGORY>Rooms</CATEGORY><NAME>x</NAME><NODE><NAME>1 - Hall</NAME></NODE>"
        "</NODE><NODE><NAME>0</NAME></NODE></SETUP>";
    rig.desk.menuGroup.getmn(0)->clear();
    rig.desk.scnmf(262, *rig.desk.menuGroup.getmn(0));
    ASSERT_EQ(menu.pushd(&table, "", ""), 4);
    EXPECT_STREQ(table.items[1].text, "Rooms");
    EXPECT_EQ(table.items[2].parent, 1);
    engine.texts[Property::menuDocument] = "<SETUP><NODE>";
    rig.desk.scnmf(262, *rig.desk.menuGroup.getmn(0));    // a damaged document is logged, and the menu stays
    EXPECT_EQ(menu.getnn(), 2);
}
