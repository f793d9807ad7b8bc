#include "LoadedUnits.h"

#include <functional>
#include <gtest/gtest.h>
#include <random>

namespace {

constexpr const char* everySection = R"(
    <NAME>All</NAME><CATEGORY>Test</CATEGORY><DESCRIPTION>Every &amp; section</DESCRIPTION>
    <VECTORFILENAME>ALL.WAV</VECTORFILENAME><GROUP>300</GROUP>
    <GAINPADIN>-6,0</GAINPADIN><GAINDRYFACTOR>0.0</GAINDRYFACTOR><GAINDRYSOURCE>MIX2</GAINDRYSOURCE>
    <FEEDBACKFACTOR>0.0</FEEDBACKFACTOR><FEEDBACKSOURCE>LFO2</FEEDBACKSOURCE>
    <LOOKAHEAD>1000</LOOKAHEAD><SMOOTH>0.0</SMOOTH><PROGRAMRATE>3000</PROGRAMRATE>
    <MIX1>0.0</MIX1><MIX2>-0.25</MIX2><GAININ>0.0</GAININ><TESSILELEMENT>0.0</TESSILELEMENT>
    <GAINPADINTRIMSOURCE>MIX3</GAINPADINTRIMSOURCE>
    <CLIPPER><FUN>x</FUN><CEILING>6</CEILING></CLIPPER><BLENDER2><A>MIX1</A></BLENDER2>
    <DELAYER><DELAY>10000</DELAY></DELAYER>
    <LFO1><MINRATE>1</MINRATE><MAXRATE>3</MAXRATE><SHAPE>Sine</SHAPE></LFO1>
    <LFO3><SOURCE>MIX1</SOURCE><SHAPE>Square</SHAPE><PHASEFACTOR>90</PHASEFACTOR><PHASESOURCE>MIX2</PHASESOURCE>
        <RATEQUANTIZE>4</RATEQUANTIZE></LFO3>
    <RAWFUN1><A>MIX1</A><C>RAW1</C><D>RAW1</D></RAWFUN1>
    <FUN2><A>0.25</A><B>LFO1</B><FUN>a*b</FUN><DISABLEBOUNDS>-1</DISABLEBOUNDS></FUN2>
    <EVF1><EXP>38</EXP><MINATTACK>1000</MINATTACK><MAXATTACK>1234567</MAXATTACK><MINRELEASE>10</MINRELEASE>
        <MAXRELEASE>-3</MAXRELEASE><ATTACKSOURCE>MIX1</ATTACKSOURCE><STEREOBALANCE>0.0</STEREOBALANCE>
        <ORDER>0.0</ORDER><DATTACKSOURCE>LFO1</DATTACKSOURCE><FILTERSOURCE>MIX4</FILTERSOURCE>
        <FILTERORDER>0.0</FILTERORDER><MINCHARGEATTACK>500</MINCHARGEATTACK><INPUTADJUST>3</INPUTADJUST>
        <ROUTINGDIRECT>1</ROUTINGDIRECT><ROUTINGDIRECTREVERSED>1</ROUTINGDIRECTREVERSED></EVF1>
    <EVF5><EXP>2</EXP><SIDECHAIN>0.0</SIDECHAIN><OATTACKSOURCE>LFO1</OATTACKSOURCE>
        <ORELEASESOURCE>LFO2</ORELEASESOURCE></EVF5>
    <DNM1><INPUTSOURCE>EVF1</INPUTSOURCE><RATIOCURVE>0.0</RATIOCURVE><RANGELIMIT>30</RANGELIMIT></DNM1>
    <DNM2><RATIOEXPSOURCE>MIX1</RATIOEXPSOURCE><RATIOCURVE>12</RATIOCURVE></DNM2>
    <ENV1><CONTROL><ACTIVSOURCE>MIX1</ACTIVSOURCE></CONTROL><LEVEL><START>0.5</START><COMMON>
        <MODFACTOR>1</MODFACTOR></COMMON></LEVEL><TIME><ATTACK>1500.9</ATTACK><RELEASE>20000</RELEASE></TIME>
        <CURVE><DECAY>3.8</DECAY></CURVE></ENV1>
    <H1><ELEMENT><VECTOR><COMMON><OFFSET>1000</OFFSET><FADEIN>500</FADEIN></COMMON>
        <ELEMENT><FILENAME>a.wav</FILENAME></ELEMENT></VECTOR></ELEMENT></H1>
    <RAW1><ELEMENT><VECTOR><COMMON><MINVALUE>0</MINVALUE></COMMON><ELEMENT><FILENAME>a.wav</FILENAME></ELEMENT></VECTOR></ELEMENT></RAW1>
    <AUX><AUX1>MIX1</AUX1></AUX><CON1><A>MIX1</A><SYNC>3</SYNC></CON1>
    <DISPLAY><PRM1><A>MIX1</A><LABEL>Mix</LABEL><MINVALUE>-12</MINVALUE><MAXVALUE>12</MAXVALUE>
        <BARMINVALUE>0.0</BARMINVALUE></PRM1><PRM2><LABEL>Hidden</LABEL><VISIBLE>0</VISIBLE></PRM2>
        <KERNIIPRM3><A>0.5</A></KERNIIPRM3><PRM3><LABEL>Old</LABEL></PRM3></DISPLAY>)";

}

TEST(Sections, keepEveryValueThroughFiftySavesAndLoads)
{
    ProgramFolder units;
    units.wave("a.wav", click(3000, 100));
    ASSERT_TRUE(units.load(everySection));
    EXPECT_TRUE(units.program.setod(0, 1, 2001));    // the user makes the second stage shorter
    EXPECT_TRUE(units.program.setod(0, 0, 1001));
    units.program.setco(0, 333);
    const long stages[] = {units.program.getod(0, 0), units.program.getod(0, 1), units.program.getco(0)};
    const auto expectValues = [&] {
        const ProgramSettings& settings = units.program.settings;
        EXPECT_EQ(settings.group, 44);
        EXPECT_NEAR(settings.gainPadIn, 0.501187, 1e-6);
        EXPECT_EQ(settings.dry.factor, 1);
        EXPECT_EQ(settings.feedback.source, "LFO2");
        EXPECT_EQ(settings.smooth, 0);
        EXPECT_EQ(units.program.header.elementNumber, 0);
        EXPECT_EQ(units.program.getod(0, 0), stages[0]);
        EXPECT_EQ(units.program.getod(0, 1), stages[1]);
        EXPECT_EQ(units.program.getco(0), stages[2]);

        ProgramUnits& all = units.program.units;
        EXPECT_TRUE(all.controls[0].isval(true));
        EXPECT_EQ(all.controls[0].getiv(true), 0);
        EXPECT_EQ(all.controls[1].getiv(true), -0.25);
        EXPECT_FALSE(all.controls[2].isval(true));
        EXPECT_EQ(all.controls[8].getiv(true), 0.5);    // the gain is 1, and its control holds half of that
        EXPECT_TRUE(all.rawFunctions[0].isact());
        const CoreEnvf::Settings& follower = all.followers[0].settings();
        EXPECT_EQ(follower.tminattack, 44);
        EXPECT_EQ(follower.tmaxattack, 54444);
        EXPECT_EQ(follower.tmaxrelease, -3);
        EXPECT_EQ(follower.tminchargeattack, 22);
        EXPECT_EQ(follower.stereobalance, 0);
        EXPECT_EQ(follower.order, 0);
        EXPECT_EQ(follower.filterorder, 0);
        EXPECT_EQ(follower.dattackname, "LFO1");
        EXPECT_TRUE(follower.routingdirectreversed);
        EXPECT_FALSE(all.followers[4].settings().sidechain);
        // The sixth follower gets the first one's times, but is off.
        EXPECT_TRUE(all.followers[5].settings().sidechain);
        EXPECT_EQ(all.followers[5].settings().tminattack, 44);
        EXPECT_FALSE(all.followers[5].valid());

        EXPECT_EQ(all.dynamics[0].getrc(), 1);
        EXPECT_EQ(all.dynamics[1].getrc(), 9);
        EXPECT_TRUE(all.dynamics[1].settings().expander);
        EXPECT_EQ(all.envelopes[0].settings().times, (std::array<UnitTime, 4>{66, 0, 0, 882}));
        EXPECT_EQ(all.envelopes[0].settings().curves[1], 3);
        EXPECT_EQ(all.lfos[0].getrt().getvl(), 1);    // the rate is at its lowest when it has no source
        EXPECT_EQ(all.functions[1].getfa().getvl(), 0.25);
        EXPECT_TRUE(all.functions[1].getdb());
        EXPECT_EQ(all.displayed[0]->getbn(), 0);
        EXPECT_EQ(all.displayed[0]->getbx(), 12);
        EXPECT_FALSE(all.displayed[1]->isdis());
        EXPECT_TRUE(all.displayed[2]->iscr2());
    };
    expectValues();

    CoreAnsx saved;
    for (int round = 0; round < 50; ++round) {
        units.save();
        const CoreAnsx text = units.document.settc();
        EXPECT_TRUE(round == 0 || text == saved) << round;
        saved = text;
        ASSERT_TRUE(units.reload());
    }
    expectValues();
}

TEST(Sections, readEachKeyByItsOwnRule)
{
    const auto follower = [](CoreProg& program) -> CoreEnvf::Settings& {
        return program.units.followers[0].settings();
    };
    struct Case {
        const char* text;
        std::function<double(CoreProg&)> value;
        double expected;
    };
    const Case cases[] = {
        // Whole numbers: some keys drop the fraction, others only take the leading digits. All keys limit the
        // value, and some wrap it after that.
        {"<HDIM>1E3</HDIM>", [](auto& p) { return p.settings.sectionLimit; }, 1000},
        {"<SYNCVERSION>1E3</SYNCVERSION>", [](auto& p) { return p.settings.alignment.version; }, 1},
        {"<LOOKAHEAD>1E300</LOOKAHEAD>", [](auto& p) { return p.settings.lookAhead.time; }, 2147483647},
        {"<LOOKAHEAD>nan</LOOKAHEAD>", [](auto& p) { return p.settings.lookAhead.time; }, 0},
        {"<GROUP>-1</GROUP>", [](auto& p) { return p.settings.group; }, 255},
        {"<EVF1><EXP>9.7</EXP></EVF1>", [&](auto& p) { return follower(p).exponent; }, 9},
        // Flags: some keys are true if the value is above 0, others if it isn't 0.
        {"<FORCEMONO>-1</FORCEMONO>", [](auto& p) { return p.settings.forceMono; }, 0},
        {"<FORCEMONO>0.5</FORCEMONO>", [](auto& p) { return p.settings.forceMono; }, 1},
        {"<EVF1><ENABLEEATERT>-1</ENABLEEATERT></EVF1>", [&](auto& p) { return follower(p).enableeatert; },
         1},
        // A key with the value "0" is treated as missing.
        {"<SMOOTH>0</SMOOTH>", [](auto& p) { return p.settings.smooth; }, -1},
        {"<GAINDRYFACTOR>0</GAINDRYFACTOR>", [](auto& p) { return p.settings.dry.factor; }, 0},
        {"<GAINDRYFACTOR>0.0</GAINDRYFACTOR>", [](auto& p) { return p.settings.dry.factor; }, 1},
        {"<GAINPADIN>-192.64</GAINPADIN>", [](auto& p) { return p.settings.gainPadIn; }, 0},
        // Times are in microseconds, and become whole samples.
        {"<KERNELPROGRAMRATE>10000</KERNELPROGRAMRATE><FORCERATE>48000</FORCERATE>",
         [](auto& p) { return p.kernelPeriod; }, 480},
        {"<EVF1><MINATTACK>997.732</MINATTACK></EVF1>", [&](auto& p) { return follower(p).tminattack; }, 44},
        {"<EVF1><MINATTACK>997</MINATTACK></EVF1>", [&](auto& p) { return follower(p).tminattack; }, 43},
        // These sources are off, or missing.
        {"<LFO1><MINRATE>1</MINRATE><MAXRATE>3</MAXRATE><SOURCE>NULL</SOURCE></LFO1>",
         [](auto& p) { return p.units.lfos[0].getrt().getvl(); }, 1},
        {"<FEEDBACKFACTOR>50</FEEDBACKFACTOR><FEEDBACKBIPOLAR>1</FEEDBACKBIPOLAR>"
         "<FEEDBACKSOURCE>OFF</FEEDBACKSOURCE>",
         [](auto& p) { return p.getrf(); }, -0.5},
        {"<FEEDBACKFACTOR>50</FEEDBACKFACTOR>", [](auto& p) { return p.getrf(); }, 0.5},
        {"", [](auto& p) { return p.getaf(); }, 1},
        // BLENDERASFIRST has no effect without a blender. BLENDER means the same as BLENDER1.
        {"<BLENDERASFIRST>1</BLENDERASFIRST>", [](auto& p) { return p.settings.blenders; },
         ProgramSettings::last},
        {"<BLENDERASFIRST>1</BLENDERASFIRST><BLENDER><FUN>pan</FUN></BLENDER>",
         [](auto& p) { return p.settings.blenders + 10 * p.units.blenders[0].isact(); },
         10 + ProgramSettings::beforeClipper},
        {"<DELAYER><DELAY>0.9</DELAY></DELAYER>", [](auto& p) { return p.units.delayer.isact(); }, 0},
        {"<DELAYER><DELAY>1000</DELAY></DELAYER>", [](auto& p) { return p.units.delayer.isact(); }, 1},
    };
    for (const Case& c : cases) {
        LoadedUnits units(c.text);
        EXPECT_EQ(c.value(units.program), c.expected) << c.text;
    }
}

// Other units refer to a parameter by its number, which must stay the same when the user shows the parameter
// elsewhere.
TEST(Sections, aMovedParameterKeepsItsNumber)
{
    LoadedUnits units("<FUN1><A>PRM1</A><FUN>a</FUN></FUN1><DISPLAY>"
                      "<PRM1><LABEL>One</LABEL><A>0.25</A></PRM1><PRM2><LABEL>Two</LABEL><A>-0.5</A></PRM2>"
                      "<PRM3><LABEL>Three</LABEL></PRM3></DISPLAY>");
    auto& displayed = units.program.units.displayed;
    std::swap(displayed[0], displayed[1]);
    std::swap(displayed[1], displayed[2]);
    for (int round = 0; round < 3; ++round) {
        units.save();
        ASSERT_TRUE(units.reload());
        const char* labels[] = {"Two", "Three", "One"};
        for (int place = 0; place < 3; ++place)
            EXPECT_EQ(displayed[place]->getlb(), labels[place]);
        for (const CoreSptr<CorePrm_>& parameter : displayed)
            parameter->updte();
        units.program.updte({});
        EXPECT_EQ(units.source("FUN1"), 0.25);
    }
    ASSERT_TRUE(units.load("<A1><MUTE>0.0</MUTE></A1><DISPLAY><PRM1><LABEL>Next</LABEL></PRM1></DISPLAY>"));
    EXPECT_EQ(displayed[0]->getlb(), "Next");
    EXPECT_EQ(displayed[0]->number, 1);
}

// After edits in any order, parameters must show the same texts and values as after a save and a reload.
// Hiding a parameter must not change its settings.
TEST(Sections, anEditedParameterIsTheSameAfterASaveAndAReload)
{
    LoadedUnits units("<DISPLAY><PRM2><LABEL>Two</LABEL></PRM2></DISPLAY>");
    const auto& displayed = units.program.units.displayed;
    const std::function<void(CorePrm_&, bool)> edits[] = {
        [](CorePrm_& unit, bool on) { unit.setds(on); },
        [](CorePrm_& unit, bool on) { unit.setds(on); },
        [](CorePrm_& unit, bool on) { unit.setsa(on ? "0.5" : ""); },
        [](CorePrm_& unit, bool on) { unit.setfn(on ? "a+b" : "a"); },
        [](CorePrm_& unit, bool on) { unit.setlb(on ? "Drive" : ""); },
        [](CorePrm_& unit, bool on) { unit.setun(on ? "dB" : ""); },
        [](CorePrm_& unit, bool on) { unit.setmx(on ? 12 : 0); },
    };
    const auto look = [&] {
        std::string look;
        for (const CoreSptr<CorePrm_>& unit : displayed) {
            // Other units can also write the parameter's source.
            units.program.units.sources->getsc(CoreAnsx("PRM") + unit->number)->setvl(0.25);
            unit->updte();
            look += (unit->isdis() ? " shown " : " ") + unit->getlb().str() + "," + unit->getun().str() +
                    "," + unit->getfa().getsa().str() + "," + unit->getfn().str() + "," +
                    std::to_string(unit->getvl()) + "," +
                    std::to_string(units.source(CoreAnsx("PRM") + unit->number));
        }
        return look;
    };
    std::mt19937 random(1);
    std::string done;
    for (int i = 0; i < 300; ++i) {
        const size_t unit = random() % 3, edit = random() % std::size(edits);
        const bool on = random() % 2;
        edits[edit](*displayed[unit], on);
        done += " " + std::to_string(unit) + ":" + std::to_string(edit) + (on ? "+" : "-");
        const std::string before = look();
        units.save();
        ASSERT_TRUE(units.reload());
        ASSERT_EQ(look(), before) << done;
    }
}

TEST(Sections, decideWhichUnitsRun)
{
    const CoreAnsx sections =
        "<LFO2><SHAPE>Sine</SHAPE></LFO2><EVF8><EXP>1</EXP></EVF8><FUN20><A>ON</A></FUN20>";
    const CoreAnsx more = "<EVFSEXTENSION>2</EVFSEXTENSION><FUNSEXTENSION>12</FUNSEXTENSION>";
    const auto running = [](const LoadedUnits& units) {
        const CoreProg::LastActive& last = units.program.lastActive;
        return std::vector{last.lfos, last.followers, last.functions, last.envelopes};
    };
    EXPECT_EQ(running(LoadedUnits(sections)), (std::vector{3, 5, 11, 1}));
    EXPECT_EQ(running(LoadedUnits(sections + more, {.freezeResources = true})), (std::vector{1, 7, 19, -1}));
    EXPECT_EQ(running(LoadedUnits(sections, {.disableFollowers = true})), (std::vector{3, 0, 11, 1}));

    LoadedUnits none("<FUNSEXTENSION>-20</FUNSEXTENSION><FUN1><A>ON</A></FUN1>");
    none.program.updte({});
    EXPECT_EQ(none.source("FUN1"), 0);
}

TEST(Sections, aSaveReplacesKnownKeysAndKeepsUnknownOnes)
{
    LoadedUnits units(
        "<NAME>A</NAME><MINE>1</MINE><LFO1><SHAPE>Sine</SHAPE></LFO1><LFO2><MINRATE>2</MINRATE></LFO2>"
        "<lfo1><SHAPE>Square</SHAPE></lfo1><PROGRAMRATE>3000</PROGRAMRATE>");
    units.program.header.name = "B";
    const CoreNode& element = units.save();
    EXPECT_EQ(element.getls("NAME"), "B");
    EXPECT_EQ(element.getls("MINE"), "1");
    EXPECT_EQ(element.getcc("LFO1"), 1);
    EXPECT_EQ(element.getcd("LFO1")->getls("SHAPE"), "Square");
    EXPECT_EQ(element.getcd("LFO1")->getls("SOURCE"), "NULL");
    EXPECT_EQ(element.getcd("LFO2")->getls("MINRATE"), "2");    // a save skips LFO2, as it has no shape
    EXPECT_EQ(element.getcd("EVF1")->getls("EXP"), "9");

    std::string order;
    for (const CoreNode& child : element.getcn())
        order += child.gettx().str() + ' ';
    EXPECT_TRUE(
        order.ends_with("GROUP LFO1 PROGRAMRATE FUN1 FUN2 FUN3 FUN4 FUN5 FUN6 FUN7 FUN8 FUN9 FUN10 FUN11 "
                        "FUN12 FUN13 FUN14 FUN15 FUN16 FUN17 FUN18 FUN19 FUN20 FUN21 FUN22 FUN23 FUN24 "
                        "EVF1 EVF2 EVF3 EVF4 EVF5 EVF6 EVF7 EVF8 ENV1 ENV2 DNM1 DNM2 DISPLAY "))
        << order;
}

TEST(Sections, aSaveWritesTheStagesThatTheUserChanged)
{
    ProgramFolder files;
    files.wave("a.wav", click(3000, 0));
    const CoreAnsx vector = "<VECTOR><COMMON><LENGTH>20000</LENGTH></COMMON>"
                            "<ELEMENT><FILENAME>a.wav</FILENAME></ELEMENT></VECTOR>";
    files.text("b.xml", vector.str());
    ASSERT_TRUE(files.load(
        "<H1><ELEMENT>" + vector +
        "</ELEMENT></H1>"
        "<H2><ELEMENT><FILENAME>b.xml</FILENAME><CONTROL><SOURCE>MIX1</SOURCE></CONTROL></ELEMENT></H2>"));
    CoreProg& program = files.program;
    const auto common = [&](const char* section) {
        return files.save().getcd(section)->find({"ELEMENT", "VECTOR", "COMMON"});
    };
    EXPECT_FALSE(common("H1")->getcd("OT1"));    // this element is only written after a change

    for (const short section : {0, 1}) {
        program.setn3(section, true);
        EXPECT_TRUE(program.setod(section, 1, 1501));
    }
    EXPECT_FALSE(common("H1")->exslc("LENGTH"));
    EXPECT_EQ(common("H1")->getcd("OT2")->getls("LENGTH"), "34037");    // 1501 samples, in microseconds
    EXPECT_FALSE(common("H2"));    // with a COMMON element here, b.xml would be ignored
    EXPECT_TRUE(files.reload());
    EXPECT_EQ(program.getod(0, 1), 1501);
    EXPECT_TRUE(program.sections[1].forceBlockStage);

    program.setfh(true);    // a hybrid section only gets its full length with the next load
    EXPECT_EQ(program.getod(0, 1), 1501);
    files.save();
    EXPECT_TRUE(files.reload());
    EXPECT_EQ(program.getod(0, 1), 3000);
    EXPECT_TRUE(program.settings.forceHybrid);
}
