#include "SkinRig.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(SkinPanel, fontsKeepTheOrderOfTheFile)
{
    const SkinOf read(
        "<FONTS>"
        "<ELEMENT><FONTNAME>Amber</FONTNAME><FONT1>a1.png</FONT1><FONT2>a2.png</FONT2>"
        "<FONTNEG>an.png</FONTNEG><FONTWIDTH>0.5</FONTWIDTH><FONTHEIGHT>14</FONTHEIGHT></ELEMENT>"
        "<OTHER>1</OTHER>"
        "<ELEMENT><FONT1>b1.png</FONT1></ELEMENT>"
        "</FONTS>");
    const auto& names = read.panel().fontNames;
    EXPECT_THAT(std::vector(names.begin(), names.end()), ElementsAre("Amber", "NULL"));
    EXPECT_EQ(read.skin.getfn(0, 1), "an.png");
    EXPECT_EQ(read.skin.getfn(0, 2), "a2.png");
    EXPECT_EQ(read.skin.getfn(0, 3), "");
    EXPECT_EQ(read.skin.getfn(0, -1), "");
    EXPECT_EQ(read.skin.getfn(1, 0), "b1.png");
    EXPECT_EQ(read.skin.getfn(1, 1), "0");
    EXPECT_EQ(read.model().fonts[0].width, -1) << "less than a pixel is no size";
    EXPECT_EQ(read.model().fonts[0].height, 14);
}

TEST(SkinPanel, ledsAndTheBypassButtonNeedAPicture)
{
    const std::string places = "<LEDX>10</LEDX><FRAMES>3</FRAMES><BUTTON>b.png</BUTTON><BUTTONY>4</BUTTONY>";
    for (const std::string image : {"led.png", "0", "NULL", ""}) {
        const std::string led = "<LED>" + image + "</LED>" + places;
        const SkinOf read("<GLOBAL><LEDOVERFLOW>" + led + "</LEDOVERFLOW><LEDBYPASS>" + led +
                          "</LEDBYPASS></GLOBAL>");
        const CoreSkel& panel = read.panel();
        const bool given = image == "led.png";

        EXPECT_EQ(panel.hasOverflowLed(), given);
        EXPECT_EQ(panel.hasBypassLed(), given);
        EXPECT_EQ(panel.hasBypassButton(), given);
        EXPECT_EQ(panel.bypassButton.y, given ? 4 : 0);
        const std::vector<int> numbers(&panel.layout[SkinLayout::overflowLedX],
                                       &panel.layout[SkinLayout::rackMinX]);
        if (given)
            EXPECT_THAT(numbers, ElementsAre(10, 0, 0, 0, 3, 10, 0, 0, 0, 3));
        else
            EXPECT_THAT(numbers, testing::Each(-1));
    }
}

TEST(SkinPanel, presetsMenusAreReadForThePanelAndItsAddOns)
{
    const std::string menu = "<PRESETSMENUMINX>1</PRESETSMENUMINX><PRESETSMENUMINY>2</PRESETSMENUMINY>"
                             "<PRESETSMENUMAXX>300</PRESETSMENUMAXX><PRESETSMENUMAXY>400</PRESETSMENUMAXY>";
    const SkinOf read("<GLOBAL>" + menu + "</GLOBAL><ADDONS><ADDON2><ADDONROOTNAME>Extra</ADDONROOTNAME>" +
                      menu + "</ADDON2><ADDON3><PRESETSMENUMINX>1</PRESETSMENUMINX></ADDON3></ADDONS>");
    for (const SkinLayout& layout : {read.panel().layout, read.panel().addOns[1].layout}) {
        EXPECT_EQ(layout[SkinLayout::presetsMenuMaxX], 300);
        EXPECT_EQ(layout[SkinLayout::presetsMenuMinY], 2);
        EXPECT_EQ(layout[SkinLayout::presetsMenuDisableLast], -1);
    }
    std::vector<bool> present;
    for (const CoreAdmp& addOn : read.panel().addOns)
        present.push_back(addOn.present());
    EXPECT_THAT(present, ElementsAre(false, true, false, false));
}

TEST(SkinPanel, hostParametersFollowTheOrderOfTheSkin)
{
    const SkinOf read(
        "<IFACES><IFACE5><ORDER>1</ORDER></IFACE5>"
        "<IFACE2><ORDER>10</ORDER><IFACENAME>Drive</IFACENAME><DEFAULTVALUE>0.25</DEFAULTVALUE></IFACE2>"
        "<IFACE3><ORDER>1</ORDER></IFACE3></IFACES>");
    const CoreIfmp& map = *read.skin.getif();
    const int first[] = {2, 4, 1, 0, 3, 5};
    for (int i = 0; i < 6; ++i)
        EXPECT_EQ(map.sliderOf(i), first[i]);
    for (int i = -1; i <= 128; ++i)
        EXPECT_EQ(map.sliderOf(map.hostParameterOf(i)), i);

    EXPECT_EQ(map.byPosition[2].name, "Drive");
    EXPECT_EQ(map.byPosition[2].defaultValue, 0.25);
    EXPECT_FALSE(map.byPosition[0].named());
    EXPECT_EQ(map.byPosition[0].defaultValue, -2.0);
}

TEST(SkinPanel, metersSortTheirLedsAndNameTheirSource)
{
    const SkinOf read("<METERS><GROUPMODE>1</GROUPMODE><METER2>"
                      "<ROUTING>3</ROUTING><ROUTING>1</ROUTING><EVF>2</EVF><EVF>5</EVF>"
                      "<LED1><LEDDB>3</LEDDB><LED>a.png</LED></LED1><LED2><LEDDB>-6</LEDDB></LED2>"
                      "<LED3><LEDX>7</LEDX></LED3><LED5><LEDDB>9</LEDDB></LED5></METER2></METERS>");
    const auto& meter = read.model().meters[1];
    std::vector<double> levels;
    for (const auto& led : meter.leds)
        levels.push_back(led.level);
    EXPECT_THAT(levels, ElementsAre(-6, -1, 3));
    EXPECT_TRUE(meter.leds[2].hasImage());
    EXPECT_FALSE(meter.levelGiven) << "the last one has none";
    EXPECT_FALSE(read.model().meters[0].present);

    const CoreRout& routing = *read.skin.getrt();
    EXPECT_EQ(routing.meterRoutes[0][1], 2);
    EXPECT_EQ(routing.meterRoutes[1][1], 0);
    EXPECT_EQ(routing.meterRouteCount, 2);
    EXPECT_EQ(routing.meterFollower[1], 4);
}

TEST(SkinPanel, aPadHasItsSlidersAndAnchors)
{
    const SkinOf read(
        "<SLIDERS><PADXY2><SLIDERMAXX>99999999999</SLIDERMAXX><CONTROLX>MIX2</CONTROLX>"
        "<CONTROLY>mix3</CONTROLY><MAP><CONTROLX>MIX8</CONTROLX>"
        "<MAP><SLIDERMINX>60</SLIDERMINX><CONTROLY>0.25</CONTROLY></MAP><MAP><SLIDERMINY>5</SLIDERMINY></MAP>"
        "</MAP></PADXY2></SLIDERS>");
    EXPECT_FALSE(read.panel().pads[0].present);
    const CorePdlc& pad = read.panel().pads[1];
    EXPECT_EQ(pad.area.right, 32767);
    EXPECT_THAT((std::vector{pad.sliderX, pad.sliderY, pad.mapSliderX, pad.mapSliderY}),
                ElementsAre(1, -1, 7, -1));
    ASSERT_EQ(pad.anchors.size(), 2u);
    EXPECT_EQ(pad.anchors[0].x, 60);
    EXPECT_EQ(pad.anchors[0].controlY, 0.25);
    EXPECT_EQ(pad.anchors[1].y, 5);
}
