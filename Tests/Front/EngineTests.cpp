#include "CoreRout.h"
#include "EngineRig.h"
#include "RunCommand.h"

#include <gtest/gtest.h>

namespace {

using Context = CoreDdsp::Context;

Context at(int index, int subindex = -1)
{
    return {index, subindex};
}

}

TEST(Engine, aPropertyIsWrittenToOneChainOrToAll)
{
    const Gains data;
    Engine engine(data, 3);
    for (const auto& [chain, number] : {std::pair(-1, 1), {0, 1}, {2, 3}, {7, 3}})
        EXPECT_EQ(engine.getbh(Property::chainNumber, nullptr, static_cast<short>(chain)), number);
    EXPECT_EQ(engine.getbh(Property::chainCount), 3);

    const auto names = [&] {
        return std::array{engine.getbs(Property::libraryName, nullptr, 0),
                          engine.getbs(Property::libraryName, nullptr, 1),
                          engine.getbs(Property::libraryName, nullptr, 2)};
    };
    engine.setbs(Property::libraryName, "all");
    engine.setbs(Property::libraryName, "one", nullptr, 1);
    EXPECT_EQ(names(), (std::array<CoreAnsx, 3>{"all", "one", "all"}));
}

TEST(Engine, theFirstChainSavesTheSettings)
{
    const Gains data;
    Engine engine(data, 2, "<GUIRATE>9000</GUIRATE><SETUP2><GUIRATE>5000</GUIRATE></SETUP2>");
    ASSERT_EQ(engine.getbl(Property::panelPeriod, nullptr, 1), 5000);
    engine.setbv(Property::saveSettings);
    CoreXml_ saved;
    saved.getff(data.folder / "VORLAN2.XML");
    EXPECT_EQ(saved.getrt()->getcd("MASTER")->getls("GUIRATE").ToInt(), 9000);
}

TEST(Engine, storesMetaTextsAndMenuChoicesItself)
{
    const Gains data;
    Engine engine(data);
    engine.setbi(Property::element, 4);
    EXPECT_EQ(engine.getbi(Property::element), 4);
    const Context third = at(3), outside = at(5);
    EXPECT_EQ(engine.getbs(Property::metaText, &third), "5");

    const Context menu = at(1);
    for (const auto& [text, changes] : {std::pair("a", true), {"a", false}, {"b", true}}) {
        engine.setbs(Property::menuChoice, text, &menu);
        EXPECT_EQ(engine.getbb(Property::menuChoicesChanged), changes);
        EXPECT_FALSE(engine.getbb(Property::menuChoicesChanged));
    }

    // Requests without a context, or with one that is out of range, change nothing.
    for (const Context* nowhere : {static_cast<const Context*>(nullptr), &outside})
        for (const auto& id : {Property::metaText, Property::metaTextRaw, Property::menuChoice}) {
            engine.setbs(id, "x", nowhere);
            EXPECT_NE(engine.getbs(id, nowhere), "x");
        }
    for (const auto& id : {Property::positionInUse, Property::level, Property::followerLevel})
        EXPECT_EQ(engine.getbd(id), 0);
    engine.setbd(Property::position, 1);
    engine.setbi(Property::midiMessage, 0x90);
    EXPECT_EQ(engine.getbh(Property::knobPicture), 0);
}

TEST(Engine, thePanelsControlsAreRoutedToTheirChains)
{
    const Gains data;
    Engine engine(data, 3);
    engine.select(2, 1);
    const auto skin = std::make_shared<CoreRout>();
    constexpr int displaced = 10, everywhere = 0, alternative = 2, nowhere = 11;
    skin->sliderRoutes[0][displaced] = 1;
    skin->displacement[displaced] = -9;
    skin->broadcast[everywhere] = true;
    skin->alternativeRoute[alternative] = 2;    // the third chain gets the control if the first one lacks it
    skin->sliderRoutes[0][nowhere] = 7;
    skin->buttonBroadcast[3] = true;
    skin->buttonDisplacement[3] = 10;
    skin->meterRoutes[0][4] = -1;
    engine.setrt(skin);

    const auto positions = [&](int control) {
        const Context there = at(control);
        return std::array{engine.getbd(Property::livePosition, &there, 0),
                          engine.getbd(Property::livePosition, &there, 1),
                          engine.getbd(Property::livePosition, &there, 2)};
    };
    const auto move = [&](int slider) {
        const Context there = at(slider);
        engine.setbd(Property::livePosition, 0.25, &there);
        EXPECT_EQ(engine.getbd(Property::livePosition, &there), slider == nowhere ? 0 : 0.25);
    };
    const auto before = positions(everywhere);
    move(displaced);
    EXPECT_EQ(positions(displaced - 9), (std::array{before[0], 0.25, before[2]}));
    move(everywhere);
    EXPECT_EQ(positions(everywhere), (std::array{0.25, 0.25, 0.25}));
    move(alternative);    // the first chain shows the third chain's position
    EXPECT_EQ(positions(alternative), (std::array{0.25, 0.0, 0.25}));
    move(nowhere);

    const Context button = at(3);
    engine.setbs(Property::variable, "VALUE", &button);
    engine.setbs(Property::variableValue, "5", &button);
    for (short chain = 0; chain < 3; ++chain)
        EXPECT_EQ(engine.getbs(Property::variableValue, nullptr, chain), CoreAnsx(15 + 10 * chain));

    const Context meter = at(0);
    EXPECT_EQ(engine.getbd(Property::followerLevel, &meter), CoreButl::dCdbmin);

    CoreArrt<bool> moved;    // the engine fills in values up to the first control without a chain
    moved.init_(3);
    moved[0] = {true, displaced, -1, false};
    moved[1] = {true, nowhere, -1, true};
    moved[2] = {true, everywhere, -1, false};
    engine.getab(397, moved);
    EXPECT_TRUE(moved[0].value);
    EXPECT_TRUE(moved[1].value);
    EXPECT_FALSE(moved[2].value);
}

TEST(Engine, placingTheChainsAgainLeavesTheSoundAsItIs)
{
    const Gains data;
    std::filesystem::create_directory(data.folder / "Routing");
    replaceFile(data.folder / "Routing/graph.xml",
                "<ROUTING><ROW0><COL0><SETUP>1</SETUP><CHANFUN1><FUN>true dummy sum</FUN><A>0</A></CHANFUN1>"
                "</COL0></ROW0><ROW1><COL0><SETUP>2</SETUP></COL0></ROW1></ROUTING>");
    Engine engine(data, 2,
                  "<ROUTINGSUBPATH>Routing/</ROUTINGSUBPATH><ROUTINGROMNAME>graph.xml</ROUTINGROMNAME>");
    engine.select(1, 2);
    EXPECT_EQ(engine.play(), 0);    // the chains have no places in the routing graph yet
    for (int times = 0; times < 2; ++times) {
        EXPECT_TRUE(engine.getbb(Property::placeChains));
        EXPECT_NEAR(engine.play(), 0.6, 1e-4);
    }
}

TEST(Engine, aProgramChangeLeavesChainsOfOtherMidiChannelsAlone)
{
    const Gains data;
    Engine engine(data, 2, "<SETUP1><MIDICHANNEL>3</MIDICHANNEL></SETUP1>");
    runCommand(engine, "READPROGRAM", {{"MIDICHANNEL", "5"}, {"NEWPROGRAM", "2"}});
    EXPECT_EQ(engine.slots(), (std::vector{0, 2}));
    EXPECT_NEAR(engine.play(), 0.3, 1e-4);
}

TEST(EngineChunk, restoresEveryChain)
{
    const Gains data;
    Engine first(data, 3);
    for (short chain = 0; chain < 3; ++chain)
        first.select(chain, chain + 1);
    const Context second = at(1);
    first.setbs(Property::metaText, "A & B", &second);
    first.setbs(Property::menuChoice, "menu", &second);

    for (const bool lazy : {false, true}) {
        const CoreAnsx state = first.getck(lazy, lazy);
        Engine other(data, 3);
        other.setbs(Property::metaText, "old", &second);
        other.setbs(Property::menuChoice, "old", &second);
        other.setck(state);
        EXPECT_EQ(other.slots(), (std::vector{1, 2, 3}));
        EXPECT_NEAR(other.play(), 2.4, 1e-3);
        EXPECT_EQ(other.getbs(Property::metaText, &second), "A & B");
        EXPECT_EQ(other.getbs(Property::menuChoice, &second), lazy ? "old" : "menu");
    }
}

TEST(EngineChunk, anUntouchedFirstChainIsOnlyRestoredWhereItWasSaved)
{
    const Gains data;
    Engine first(data, 2);
    first.select(1, 2);
    const CoreAnsx state = first.getck(false, false);
    first.select(0, 3);
    first.select(1, 3);
    first.setck(state);    // the host undoes both program changes
    EXPECT_EQ(first.slots(), (std::vector{0, 2}));

    Engine other(data, 2);
    other.select(0, 3);
    other.setck(state);
    EXPECT_EQ(other.slots(), (std::vector{3, 2}));
}

TEST(EngineChunk, aStateFitsEnginesWithFewerOrMoreChains)
{
    const Gains data;
    Engine two(data, 2);
    two.select(0, 1);
    two.select(1, 2);
    struct Case {
        CoreAnsx state;
        std::vector<int> slots;
    };
    for (const Case& c : {Case{two.getck(false, false), {1, 2, 3}}, Case{"", {3, 3, 3}},
                          Case{"NOCHUNK", {0, 0, 0}}, Case{"<SETUP>", {3, 3, 3}}}) {
        for (int chains = 1; chains <= 3; ++chains) {
            Engine engine(data, chains);
            for (short chain = 0; chain < chains; ++chain)
                engine.select(chain, 3);
            engine.setck(c.state);
            EXPECT_EQ(engine.slots(), std::vector(c.slots.begin(), c.slots.begin() + chains))
                << c.state.str();
        }
    }
}
