#include "ProgramRig.h"

#include <gtest/gtest.h>

namespace {

// A processor with a data folder, and with members that the tests can read.
class Built : public CorePrcs {
public:
    Built(const TemporaryFolder& folder, const std::string& keys, int chain = 1, int hostRate = 44100)
        : CorePrcs({.pool = std::make_shared<CorePool>()},
                   {.folder = folder / "",
                    .text = "<MASTER><DATAPATH>" + (folder / "") + "</DATAPATH>" + keys + "</MASTER>",
                    .hostRate = hostRate,
                    .chain = chain})
    {
    }
    using CorePrcs::addons, CorePrcs::boot, CorePrcs::convolution, CorePrcs::latency, CorePrcs::loadr,
        CorePrcs::mergeSkins, CorePrcs::program, CorePrcs::programRate, CorePrcs::rate, CorePrcs::routing,
        CorePrcs::setup, CorePrcs::sources;
};

void write(const TemporaryFolder& folder, const std::string& name, const std::string& text)
{
    std::filesystem::create_directories(std::filesystem::path(folder / name).parent_path());
    ASSERT_TRUE(replaceFile(folder / name, text));
}

}

TEST(Construction, aBrokenSetupLeavesAProcessorThatDoesNothing)
{
    CorePrcs processor({.pool = std::make_shared<CorePool>()}, {.text = "<MASTER><A></MASTER>"});
    std::array<float, 4> samples{1, 2, 3, 4};
    processor.prcss(
        {.inputs = {.rows = {&samples, &samples}}, .outputs = {.rows = {&samples, &samples}}, .frames = 4});
    EXPECT_EQ(samples, (std::array<float, 4>{1, 2, 3, 4}));

    EXPECT_FALSE(processor.boots(true).succeeded);
    EXPECT_FALSE(processor.savem());    // a broken setup file isn't replaced: it may lack only one character
    processor.unbts();
    processor.setpg(1);
    processor.setmt(2, true);
    processor.setck("<SETUP/>", false);
    EXPECT_EQ(processor.getck(false), "");
}

TEST(Construction, aDestroyedProcessorLeavesNoMemoryOrThreadBehind)
{
    TemporaryFolder folder;
    const auto pool = std::make_shared<CorePool>();
    CorePrcs({.pool = pool}, {.text = "<MASTER><DL>7</DL><DATAPATH>" + (folder / "") +
                                      "</DATAPATH><THREADS>1</THREADS></MASTER>"});
    CoreLog_::setdb(-1, false);
    CoreLog_::setfn("");
    EXPECT_EQ(pool->getma(), 0);
    const CoreAnsx log = CoreButl::getas(folder / CoreLog_::sVfilename);
    const int threadDied = log.AnsiPos("CorePrcs thread died");
    EXPECT_GT(threadDied, 0);
    EXPECT_GT(log.AnsiPos("CorePrcs main died"), threadDied);
}

TEST(Construction, findsSkinsAndAddonsInTheirFolders)
{
    TemporaryFolder folder;
    write(folder, "Skins/Merge/Amp_MERGESKIN2.V2S", "");
    write(folder, "Skins/Merge/amp_mergeskin.v2s", "");
    write(folder, "Skins/Merge/Other.V2S", "");
    const char* keys = "<SKINSUBPATH>Skins/</SKINSUBPATH><MERGESKINROOTNAME>Amp</MERGESKINROOTNAME>"
                       "<MERGESKINSUBPATH>Merge\\</MERGESKINSUBPATH><ADDONSUBPATH>More\\</ADDONSUBPATH>"
                       "<SETUPROMNAME>Setup.xml</SETUPROMNAME><HDIMMAX>3</HDIMMAX>";
    const Built first(folder, keys), second(folder, keys, 2);
    EXPECT_EQ(first.mergeSkins, (std::vector<CoreAnsx>{folder / "Skins/Merge/Amp_MERGESKIN2.V2S",
                                                       folder / "Skins/Merge/amp_mergeskin.v2s"}));
    EXPECT_EQ(first.addons.folder, folder / "More/");
    EXPECT_EQ(first.addons.setupName, "Setup.xml");
    EXPECT_EQ(second.addons.setupName, "Setup2.XML");
    EXPECT_EQ(first.convolution->sections().size(), 4);
}

TEST(Construction, onlyTheFirstChainHasPresets)
{
    TemporaryFolder folder;
    write(folder, "Presets/Setups/Rom.xml",
          "<SETUP><PROGRAM><SEQUENCE>0</SEQUENCE><FILENAME>One</FILENAME></PROGRAM></SETUP>");
    write(folder, "Presets/Programs/One.xml",
          "<PROGRAM><NAME>One</NAME><CATEGORY>Mastering</CATEGORY></PROGRAM>");
    const char* keys = "<PRESETSUBPATH>Presets/</PRESETSUBPATH><SETUPSUBPATH>Setups/</SETUPSUBPATH>"
                       "<PROGRAMSUBPATH>Programs/</PROGRAMSUBPATH><SETUPROMNAME>Rom.xml</SETUPROMNAME>";
    const Built first(folder, keys), second(folder, keys, 2);
    EXPECT_EQ(first.sources.presetCount, 1);
    EXPECT_EQ(first.sources.presets->getnm(0), "One");
    EXPECT_FALSE(second.sources.presets);
    for (const char* start : {"cold", "cached"})
        EXPECT_EQ(Built(folder, keys).sources.presets->getct(0, 0), "MASTERING") << start;

    const std::string missing = folder / "missing/";
    EXPECT_FALSE(Built(folder, keys + ("<DATAPATH>" + missing + "</DATAPATH>")).sources.presets);
    EXPECT_FALSE(std::filesystem::exists(missing));
}

TEST(Routing, aChainFindsItsCellInTheDocument)
{
    TemporaryFolder folder;
    write(folder, "Graph.xml",
          "<ROUTING><ROW0><COL0><SETUP>7</SETUP></COL0><COL2><SETUP>3</SETUP></COL2><COL3/></ROW0><X/>"
          "<ROW2><COL0><SETUP>2</SETUP><INPUT>4</INPUT><CHANFUN3><FUN>swap</FUN><A>1</A></CHANFUN3></COL0>"
          "<COL1><SETUP>2</SETUP></COL1></ROW2></ROUTING>");
    write(folder, "Other.xml", "<SETUP/>");
    const std::string keys = "<CHANFUN1><FUN>gain</FUN></CHANFUN1><OUTPUT>5</OUTPUT>";

    const Built found(folder, keys + "<ROUTINGROMNAME>Graph.xml</ROUTINGROMNAME>", 2);
    EXPECT_EQ(found.routing.position, 2);
    EXPECT_TRUE(found.routing.present);
    EXPECT_EQ(found.setup.row, 2);
    const RoutingSection& section = found.setup.routing;
    EXPECT_EQ(section.input, 4);
    EXPECT_EQ(section.output, 0);
    EXPECT_EQ(section.functions[0].fun, "NULL");
    EXPECT_EQ(section.functions[2].fun, "swap");
    EXPECT_EQ(section.functions[2].b, "NULL");

    struct Case {
        const char* document;
        int chain;
        short position;
        bool present;
        const char* firstFunction;
    };
    for (const Case& c : {Case{"NULL", 2, -1, false, "gain"}, Case{"Missing.xml", 2, -2, false, "gain"},
                          Case{"Other.xml", 2, -1, true, "gain"}, Case{"Graph.xml", 5, -1, true, "NULL"}}) {
        SCOPED_TRACE(c.document);
        const Built processor(folder, keys + "<ROUTINGROMNAME>" + c.document + "</ROUTINGROMNAME>", c.chain);
        EXPECT_EQ(processor.routing.position, c.position);
        EXPECT_EQ(processor.routing.present, c.present);
        EXPECT_EQ(processor.setup.routing.functions[0].fun, c.firstFunction);
    }
}

TEST(Rates, theProgramRateSurvivesChangesOfTheSampleRate)
{
    class Loaded : public LoadedProcessor {
    public:
        using LoadedProcessor::LoadedProcessor, CorePrcs::program, CorePrcs::programRate, CorePrcs::rate;
    };
    const DataFolder data;
    data.wave("room", DataFolder::Samples(500, 0.1));
    data.program("Room", DataFolder::section(1, "room"));
    Loaded processor(data, "<OTIMED>20</OTIMED><EXPORTAUDIOQUALITY>4</EXPORTAUDIOQUALITY>");
    ASSERT_TRUE(processor.load(0));
    ASSERT_EQ(processor.convolution->piece(), 128);
    processor.updrt(3000);
    for (const int rate : {48000, 44100, 0, 96000, 48000, 44100})
        processor.irate(rate);
    EXPECT_EQ(processor.rate, 44100);
    EXPECT_EQ(processor.program->rate, 44100);
    EXPECT_EQ(processor.programRate.periods(false).program, 256);
    EXPECT_EQ(processor.programRate.periods(true).program, 128);
    EXPECT_EQ(processor.getrc(), 5804);
    EXPECT_EQ(processor.programRate.requested(), 3000);
}
