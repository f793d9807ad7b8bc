#include "SkinRig.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

std::string sliders(const std::string& elements)
{
    return "<SLIDERS>" + elements + "</SLIDERS>";
}

std::vector<int> column(const CoreRout::Routes& routes, int control, int count)
{
    std::vector<int> chains;
    for (int route = 0; route < count; ++route)
        chains.push_back(routes[route][control]);
    return chains;
}

}

TEST(SkinSliders, theGainsAreNumbers8And9)
{
    const SkinOf read(
        sliders("<MIX9><SLIDER>x</SLIDER></MIX9><GAININ><REVERSED>1</REVERSED></GAININ>"
                "<GAINOUT><DEFAULTVALUE>0.0</DEFAULTVALUE></GAINOUT><MIX128><UNTAG>1</UNTAG></MIX128>"));
    std::vector<int> present;
    for (int i = 0; i < 128; ++i)
        if (read.model().sliders[i].present)
            present.push_back(i);
    EXPECT_THAT(present, ElementsAre(8, 9, 127));
    EXPECT_TRUE(read.model().sliders[8].reversed);
    EXPECT_EQ(read.model().sliders[8].defaultValue, 0.5);
    EXPECT_EQ(read.model().sliders[9].defaultValue, 0.0);
    EXPECT_TRUE(read.model().sliderMemory);
}

TEST(SkinSliders, missingPicturesLeaveNoGapsAndFramesGiveTheSize)
{
    const SkinOf read(
        sliders("<MIX1><SLIDER>a</SLIDER><QUANTIZED>4</QUANTIZED><SLIDER2>b</SLIDER2><SLIDER5>c</SLIDER5>"
                "<QUANTIZED5>7</QUANTIZED5><SLIDERMINX>10</SLIDERMINX><SLIDERMAXX>99</SLIDERMAXX>"
                "<SLIDERMAXY>99</SLIDERMAXY><SLIDERFRMW>40</SLIDERFRMW><SLIDERFRMH>0</SLIDERFRMH></MIX1>"));
    const auto& slider = read.model().sliders[0];
    const auto first = [](auto& values) { return std::vector(values.begin(), values.begin() + 4); };
    EXPECT_THAT(first(slider.graphics), ElementsAre("a", "b", "c", ""));
    EXPECT_THAT(first(slider.graphicNumbers), ElementsAre(0, 2, 5, 0));
    EXPECT_THAT(first(slider.detentsOfGraphic), ElementsAre(4, 4, 7, -1));
    EXPECT_EQ(slider.area.right, 50);
    EXPECT_EQ(slider.area.bottom, 99);
}

TEST(SkinSliders, reservedCharactersReplaceThePanelsStrip)
{
    const std::string strip = "<GLOBAL><DISPLAYADDCHARS>49</DISPLAYADDCHARS><DISPLAYADDX>3</DISPLAYADDX>"
                              "<DISPLAYADDTOP>2</DISPLAYADDTOP></GLOBAL>";
    const SkinOf without(strip + sliders("<MIX1><DISPLAYADDX>3</DISPLAYADDX></MIX1>"));
    const SkinOf with(
        strip + sliders("<MIX1><DISPLAYADDCHARS>5</DISPLAYADDCHARS><DISPLAYADDX>20</DISPLAYADDX></MIX1>"
                        "<MIX2><UNTAG>1</UNTAG></MIX2><MIX3><DISPLAYADDCHARS>3</DISPLAYADDCHARS></MIX3>"));
    const auto stripOf = [](const SkinOf& read) {
        const SkinLayout& layout = read.panel().layout;
        return std::vector{layout[SkinLayout::displayAddChars], layout[SkinLayout::displayAddX],
                           layout[SkinLayout::displayAddTop]};
    };
    EXPECT_THAT(stripOf(without), ElementsAre(49, 3, 2));
    EXPECT_THAT(stripOf(with), ElementsAre(8, -1, 0));

    std::vector<std::pair<int, int>> cells;
    for (int i = 0; i < 3; ++i) {
        const auto& slider = with.model().sliders[i];
        cells.push_back({slider.displayCharactersFirst, slider.displayCharactersEnd});
    }
    EXPECT_THAT(cells, ElementsAre(std::pair(0, 5), std::pair(-1, -1), std::pair(5, 8)));
    EXPECT_EQ(with.model().sliders[0].displayAdd.x, 20);
}

TEST(SkinRouting, everyControlLeadsToChain0UnlessTheSkinSaysOtherwise)
{
    std::string tooMany;
    for (int i = 0; i < 12; ++i)
        tooMany += "<ROUTING>2</ROUTING>";
    const SkinOf read(
        sliders("<MIX1><ROUTING>3</ROUTING><ROUTING>5</ROUTING><ROUTING1>7</ROUTING1>"
                "<ROUTINGALT>2</ROUTINGALT><MIXSLAVEALT2>4</MIXSLAVEALT2><BROADCAST>1</BROADCAST></MIX1>"
                "<MIX6><ROUTINGINPUTDISPLACEMENT>3</ROUTINGINPUTDISPLACEMENT></MIX6>") +
        "<METERS><METER1>" + tooMany + "</METER1></METERS>");
    const CoreRout& routing = *read.skin.getrt();
    EXPECT_THAT(column(routing.sliderRoutes, 0, 3), ElementsAre(6, 4, -1));
    EXPECT_THAT(column(routing.sliderRoutes, 1, 3), ElementsAre(0, -1, -1));
    EXPECT_EQ(routing.sliderRouteCount, 2);
    EXPECT_EQ(routing.alternativeRoute[0], 1);
    EXPECT_EQ(routing.alternativeRoute[5], -1);
    EXPECT_THAT((std::vector(routing.mixSlaves[0].begin(), routing.mixSlaves[0].end())),
                ElementsAre(-1, 3, -1));
    EXPECT_TRUE(routing.broadcast[0]);
    EXPECT_EQ(read.skin.getpi()[5], 8);
    EXPECT_EQ(routing.meterRouteCount, 10);

    // Indices outside the tables give the values of a control without routing.
    EXPECT_THAT(column(routing.sliderRoutes, 128, 11),
                ElementsAre(0, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1));
    EXPECT_EQ(routing.routeGroup[-1], -1);
}

TEST(SkinProgramButtons, theMapAddsTheDisplacementToTheProgramNumber)
{
    const SkinOf read("<SETUP><ITEM1><SEQUENCE>4</SEQUENCE><ROUTINGDISPLACEMENT>16</ROUTINGDISPLACEMENT>"
                      "<ROUTING>2</ROUTING><SEQMAPGROUP>2</SEQMAPGROUP></ITEM1></SETUP>");
    const auto& entry = read.skin.getsm()->entries[0];
    EXPECT_EQ(entry.sequence, 20);
    EXPECT_EQ(entry.sequenceNot, 15);
    EXPECT_TRUE(read.skin.getsm()->hasGroups);
    const auto& item = read.model().programButtons[0];
    EXPECT_EQ(item.sequence, 4);
    EXPECT_EQ(item.sequenceNot, -1);
    EXPECT_EQ(read.skin.getrt()->buttonRoutes[0][0], 1);
    EXPECT_EQ(read.skin.getrt()->buttonDisplacement[0], 16);
}

TEST(SkinProgramButtons, buttonsAreReadFromTheButtonListAndTheLedList)
{
    const auto item = [](const std::string& name, const std::string& more) {
        return "<" + name + "><SEQUENCE>1</SEQUENCE>" + more + "</" + name + ">";
    };
    const std::string named =
        item("PROGRAM3", "") + item("ITEM4", "<BUTTON>b</BUTTON>") + "<ITEM5><SEQUENCE>-2</SEQUENCE></ITEM5>";
    const struct {
        const char* list;
        bool item3;
    } cases[] = {{"SETUP", true}, {"BUTTONS", false}};
    for (const auto& c : cases) {
        const std::string list(c.list);
        const SkinOf read("<SETUP>" + item("ITEM9", "") + "</SETUP><" + list + ">" + named +
                          item("PROGRAM4", "") + "</" + list + "><SETUPLED>" + item("ITEM2", "") +
                          "</SETUPLED>");
        const CoreSkmd::CoreSkmo& model = read.model();
        EXPECT_EQ(model.programButtonCount, 5) << "though the list read last ends earlier";
        EXPECT_EQ(read.skin.getsm()->buttonCount, 5);
        EXPECT_EQ(model.programButtons[2].active, c.item3);
        EXPECT_EQ(model.programButtons[3].buttonImage, "b");
        EXPECT_TRUE(model.programButtons[1].inLedList);
        EXPECT_FALSE(model.programButtons[4].active);
        EXPECT_EQ(read.skin.slave(), list == "BUTTONS");
    }
}

TEST(SkinProgramButtons, ledsAndPresetNumbersAreRead)
{
    const auto item = [](int number, const std::string& elements) {
        const std::string name = "ITEM" + std::to_string(number);
        return "<" + name + "><SEQUENCE>1</SEQUENCE>" + elements + "</" + name + ">";
    };
    const SkinOf read(
        "<SETUP>" +
        item(1, "<LED>salt.png</LED><LEDPRIORITY>7</LEDPRIORITY><USERPRESETSAVE>3</USERPRESETSAVE>") +
        item(2, "<LED>a.png</LED><LEDPRIORITY>7</LEDPRIORITY><LED1><LED>b.png</LED><LEDX>5</LEDX></LED1>"
                "<LED4><LED>NULL</LED></LED4><USERPRESETSAVE>3</USERPRESETSAVE>"
                "<USERPRESETLOAD>4</USERPRESETLOAD>") +
        "</SETUP>");
    const auto& first = read.model().programButtons[0];
    const auto& second = read.model().programButtons[1];
    EXPECT_EQ(first.leds[0].priority, 1);
    EXPECT_EQ(first.stateFile, 3);
    EXPECT_EQ(second.leds[0].priority, 7);
    EXPECT_EQ(second.leds[0].image, "b.png");
    EXPECT_EQ(second.leds[0].place.x, 5);
    EXPECT_FALSE(second.leds[3].hasImage());
    EXPECT_EQ(second.stateFile, -4);
}

TEST(SkinExtraButtons, areStoredByTheNumbersInTheirNames)
{
    const SkinOf read("<TESSIL4><BUTTON4><BUTTON>b</BUTTON><SEQUENCE>5</SEQUENCE></BUTTON4></TESSIL4>"
                      "<VORLAN4><BUTTON2><BUTTONOFFX>3</BUTTONOFFX></BUTTON2></VORLAN4>"
                      "<SCREWS><SCREW4><LED>s</LED></SCREW4></SCREWS>");
    const auto& button = read.model().tessil4Buttons[3];
    EXPECT_TRUE(button.active);
    EXPECT_EQ(button.sequence, 4);
    EXPECT_EQ(button.action, -1);
    EXPECT_FALSE(read.model().vorlan4Buttons[1].active);
    EXPECT_EQ(read.model().vorlan4Buttons[1].buttonOff.x, 3);
    EXPECT_TRUE(read.model().screws[3].present);
    EXPECT_FALSE(read.model().screws[0].present);
}

TEST(SkinPictures, replaceOnlyPicturesThatTheSkinNames)
{
    const SkinOf read("<GLOBAL><BACKGROUND>panel.png</BACKGROUND></GLOBAL>");
    CoreSkmd::CoreSkmo& model = read.model();
    const auto bring = [&](const char* name, const std::string& data) {
        model.adddb(name, CoreSkmd::addOnPicture, true, static_cast<int>(data.size()), data.data(),
                    "an add-on");
    };

    bring("other.png", "x");
    bring("panel.png", "");
    EXPECT_FALSE(model.isdbl());
    bring("panel.png", "first");
    bring(" PANEL.png ", "second");
    EXPECT_TRUE(model.isdbl());

    const auto taken = model.getdb();
    ASSERT_EQ(taken.size(), 1u);
    EXPECT_EQ(taken[0].key, "PANEL.PNG");
    EXPECT_EQ(taken[0].type, CoreSkmd::backgroundPicture);
    EXPECT_EQ(taken[0].extra, "an add-on");
    EXPECT_EQ(std::string(taken[0].data->begin(), taken[0].data->end()), "second");
    EXPECT_FALSE(model.isdbl());

    bring("panel.png", "third");
    bring("panel.png", "");
    std::lock_guard hold(model.lock);
    EXPECT_TRUE(model.getdb(true).empty());
}
