#include "Files.h"
#include "ProcessorSetup.h"
#include "TemporaryFolder.h"

#include <gtest/gtest.h>

namespace {

ProcessorSetup read(const CoreAnsx& keys, int chain = 1, const CoreSptr<CoreFsys>& files = {})
{
    ProcessorSetup setup;
    setup.read_({.folder = "/nowhere/",
                 .text = CoreAnsx("<MASTER>") + keys + "</MASTER>",
                 .hostRate = 48000,
                 .chain = chain},
                files);
    return setup;
}

}

TEST(Setup, valuesKeepTheirDefaultsUnlessTheyAreGiven)
{
    const ProcessorSetup setup =
        read("<AUTOTHREAD>0</AUTOTHREAD><SCANBOOT>0.0</SCANBOOT><PROTECTIONDB>6,5</PROTECTIONDB>"
             "<KNOBCONTROL>70000</KNOBCONTROL><BPMDEFAULT>128500</BPMDEFAULT>"
             "<DISABLEFORCERATE>1</DISABLEFORCERATE><SKINSUBPATH>Skins\\</SKINSUBPATH>");
    EXPECT_TRUE(setup.autoThread);    // "0" is treated as a missing value
    EXPECT_FALSE(setup.scanAtBoot);
    EXPECT_EQ(setup.protection, 6.5);
    EXPECT_EQ(setup.knobControl, 4464);
    EXPECT_EQ(setup.defaultTempo, 128.5);
    EXPECT_FALSE(setup.forceRate);
    EXPECT_EQ(setup.skinSubPath, "Skins/");
    EXPECT_EQ(setup.initialRate, 48000);
    EXPECT_EQ(setup.vendor, "Tolvane Audio");
    EXPECT_TRUE(setup.gave_("SCANBOOT"));
    EXPECT_FALSE(setup.gave_("DATAPATH"));
    EXPECT_EQ(std::get<short>(*setup.property(Property::knobMode)), 4464);
    EXPECT_FALSE(setup.property(Property::Flag(268)));
}

TEST(Setup, aChainOverridesOnlyWhatItNames)
{
    const CoreAnsx keys =
        "<THREADS>2</THREADS><PROGRAMRATE>2000</PROGRAMRATE><AHEADLENGTH>500</AHEADLENGTH>"
        "<CHANFUN2><FUN>swap</FUN><A>1</A></CHANFUN2><SETUP3><THREADS>0.5</THREADS></SETUP3>";
    EXPECT_EQ(read(keys, 1).threads, 2);
    EXPECT_EQ(read(keys, 1).programRate, 2000);
    const ProcessorSetup third = read(keys, 3);
    EXPECT_EQ(third.threads, 0);
    EXPECT_EQ(third.programRate, 500);    // SETUP3 has no PROGRAMRATE, so AHEADLENGTH takes its place
    EXPECT_EQ(third.routing.functions[1].fun, "swap");
    EXPECT_EQ(third.routing.functions[1].b, "NULL");
}

TEST(Setup, buffersAndLatencyAreDerivedFromItsValues)
{
    struct Case {
        const char* keys;
        long dspBuffer, hostBuffer, collected, delay;
        bool partitioned;
    };
    for (const Case& c :
         {Case{"", 8192, 8192, 8192, 8192, false},
          {"<DSPBUFFER>5</DSPBUFFER>", 16, 8, 16, 16, false},
          {"<THREADS>2</THREADS>", 8192, 8192, 8192, 16384, false},
          {"<DSPBUFFER>4096</DSPBUFFER><SETUP1><HOSTBUFFER>512</HOSTBUFFER></SETUP1>"
           "<PARTITIONEDLATENCY>1</PARTITIONEDLATENCY>",
           512, 512, 4096, 512, true},
          {"<ZEROLATENCY>1</ZEROLATENCY><FORCEOFFSET>2000</FORCEOFFSET>", 8192, 8192, 8192, 0, false}}) {
        const ProcessorSetup setup = read(c.keys);
        EXPECT_EQ(setup.dspBuffer, c.dspBuffer) << c.keys;
        EXPECT_EQ(setup.hostBuffer, c.hostBuffer) << c.keys;
        EXPECT_EQ(setup.collectedBlock, c.collected) << c.keys;
        EXPECT_EQ(setup.processingDelay, c.delay) << c.keys;
        EXPECT_EQ(setup.partitionedLatency, c.partitioned) << c.keys;
    }
    EXPECT_EQ(read("<ZEROLATENCY>1</ZEROLATENCY><FORCEOFFSET>2000</FORCEOFFSET>").forcedOffset, 0);
}

TEST(Setup, theLogListsItsValues)
{
    TemporaryFolder folder;
    read(CoreAnsx("<DL>3</DL><DATAPATH>") + (folder / "") +
         "</DATAPATH><DSPBUFFER>4096</DSPBUFFER><HOSTBUFFER>512</HOSTBUFFER>"
         "<PARTITIONEDLATENCY>1</PARTITIONEDLATENCY>");
    CoreLog_::setdb(-1, false);
    CoreLog_::setfn("");
    const std::string log = readFile(folder / CoreLog_::sVfilename).value_or("");
    const size_t first = log.find("UVelta 1.4.440"), last = log.find("MARQUILLSERVERPORT:NULL", first);
    ASSERT_NE(last, std::string::npos);
    EXPECT_EQ(std::count(log.begin() + first, log.begin() + last, '\n') + 1, 114);
    EXPECT_NE(log.find("DSPBUFFER: delay 512"), std::string::npos);
    EXPECT_NE(log.find("DSPBUFFER: dspbf 4096"), std::string::npos);
}

TEST(Setup, documentsAreFoundMergedAndRedirected)
{
    TemporaryFolder folder;
    std::filesystem::create_directories(folder / "Lib/Inst");
    CoreButl::setas(folder / "Lib/Inst/studio.xml",
                    "<MASTER><GUIRATE>1</GUIRATE><SETUPS>7</SETUPS></MASTER>");
    CoreButl::setas(folder / "Lib/Inst/studio_installer.xml", "<MASTER><GUIRATE>2</GUIRATE></MASTER>");
    ProcessorSetup setup;
    setup.read_({.folder = folder / "Lib/Inst/", .name = "studio.XML"}, {});
    EXPECT_TRUE(setup.loaded && setup.installerPresent);
    EXPECT_EQ(setup.guiRate, 2);
    EXPECT_EQ(setup.setups, 7);

    CoreButl::setas(folder / "Lib/Inst/studio_installer.xml", "<MASTER><broken");
    CoreButl::setas(folder / "Lib/Inst.xml", "<MASTER><SETUPS>9</SETUPS></MASTER>");
    CoreButl::setas(folder / "Lib/Inst/vorlan2.xml",
                    "<MASTER><REDIRECTPARENTLEVEL>1</REDIRECTPARENTLEVEL></MASTER>");
    ProcessorSetup redirected;
    redirected.read_({.folder = folder / "Lib/Inst/"}, {});
    EXPECT_EQ(redirected.setups, 9);
    EXPECT_EQ(redirected.folder, folder / "Lib/");
    EXPECT_EQ(redirected.name, "Inst");

    ProcessorSetup without;
    without.read_({.folder = folder / ""}, {});
    EXPECT_FALSE(without.loaded);
    EXPECT_THROW(without.read_({.folder = folder / "", .text = "<MASTER>"}, {}), CoreAnsx);
}

TEST(Setup, foldersMayLackTheirLastSlash)
{
    TemporaryFolder folder;
    std::filesystem::create_directories(folder / "Data/Programs");
    std::filesystem::create_directories(folder / "More/Vectors");
    const ProcessorSetup setup = read(
        CoreAnsx("<DATAPATH>") + (folder / "Data") + "</DATAPATH><ALTERNATIVEDATAPATH>" + (folder / "More") +
        "</ALTERNATIVEDATAPATH><PROGRAMSUBPATH>Programs</PROGRAMSUBPATH>"
        "<VECTORSUBPATH>Vectors</VECTORSUBPATH><SKINSUBPATH>Prog</SKINSUBPATH>");
    EXPECT_EQ(setup.dataPath, folder / "Data/");
    EXPECT_EQ(setup.alternativeDataPaths.front().path, folder / "More/");
    EXPECT_EQ(setup.alternativeDataPaths.front().written, folder / "More");
    EXPECT_EQ(setup.programSubPath, "Programs/");
    EXPECT_EQ(setup.vectorSubPath, "Vectors/");
    EXPECT_EQ(setup.skinSubPath, "Prog");    // no folder, but the beginning of a name
}

TEST(Setup, aDataArchiveIsLoadedAndChangesDefaults)
{
    TemporaryFolder folder;
    const auto pool = std::make_shared<CorePool>();
    CoreFsys archive(pool);
    bool made;
    archive.setit(archive.crtit(made, "setup.xml"), "x", 1);
    ASSERT_TRUE(archive.savea(folder / "Tube.v2s", ArchiveChecksum::none, CoreXmlm::plain));

    const auto files = std::make_shared<CoreFsys>(pool);
    const CoreAnsx path = folder / "Tube.v2s";
    const ProcessorSetup setup =
        read(CoreAnsx("<DATAPATH>") + path + "</DATAPATH><KEEPSEQUENCE>0.0</KEEPSEQUENCE>", 1, files);
    EXPECT_TRUE(files->exstf("setup.xml"));
    EXPECT_TRUE(setup.dataArchive && setup.freezeResources && setup.externalPresetsDisabled);
    EXPECT_FALSE(setup.keepSequence);
    EXPECT_EQ(setup.chunkType, 6);
}
