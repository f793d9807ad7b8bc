/*
 * Builds small program documents as strings, loads them through ProgramFolder from a folder that
 * each test fills with its own files, and checks what the loader made of them: settings of
 * vectors, paths of leaves, lines in the log, and values after some updates. The helpers nest:
 * file() gives an ELEMENT that names a file, vector() puts such ELEMENTs under a COMMON, and
 * tree() wraps the vector in an ELEMENT that can also carry a CONTROL. Files have to be written
 * before load(), and values of raw sections are read after calls of updte(), not straight after
 * loading. The last test leaves out the program's document and reads responses directly.
 */
#include "ProgramFolder.h"

#include "CoreEnvu.h"
#include "CoreLog_.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sstream>

namespace {

// The tags in `common` join a MINVALUE of 0 inside COMMON, so a caller that needs a range adds
// only MAXVALUE.
CoreAnsx vector(const CoreAnsx& common, const CoreAnsx& elements)
{
    return CoreAnsx("<VECTOR><COMMON><MINVALUE>0</MINVALUE>") + common + "</COMMON>" + elements + "</VECTOR>";
}

// `control` follows the VECTOR inside the same ELEMENT, so it steers the vector as a whole and
// isn't one of its elements.
CoreAnsx tree(const CoreAnsx& common, const CoreAnsx& elements, const CoreAnsx& control = {})
{
    return CoreAnsx("<ELEMENT>") + vector(common, elements) + control + "</ELEMENT>";
}

// `more` goes before FILENAME. A FILEPATH given there thus stands ahead of the name that it
// applies to.
CoreAnsx file(const CoreAnsx& name, const CoreAnsx& more = {})
{
    return CoreAnsx("<ELEMENT>") + more + "<FILENAME>" + name + "</FILENAME></ELEMENT>";
}

}

TEST(Trees, aVectorHasTheValuesOfItsKeys)
{
    // Without OT1 and OT2 both lengths are -1. Once one of them is given, the other stage gets
    // length 0, and a FADEOUT directly in COMMON no longer counts: the third case has 9 there and
    // still expects 0.
    struct {
        CoreAnsx common;
        std::vector<int> expected;    // offset, fade-in; fade-out and length of each stage
    } cases[] = {
        {"", {0, 0, 0, -1, 0, -1}},
        {"<FADEOUT>100</FADEOUT>", {0, 0, 100, -1, 0, -1}},
        {"<OT1><LENGTH>5000</LENGTH></OT1><FADEOUT>9</FADEOUT>", {0, 0, 0, 5000, 0, 0}},
        {"<OT2><LENGTH>7</LENGTH><FADEOUT>8</FADEOUT></OT2>", {0, 0, 0, 0, 8, 7}},
        {"<OFFSET>5000</OFFSET><FADEIN>3000</FADEIN>", {2000, 2000, 0, -1, 0, -1}},    // both limited to 2000
    };
    // Acts as an upper limit in these cases: 5000 and 3000 both become 2000, while a missing
    // OFFSET stays 0.
    ProgramFolder files({.forcedOffset = 2000});
    files.wave("a.wav", click(100, 3));
    for (const auto& [common, expected] : cases) {
        SCOPED_TRACE(common.str());
        ASSERT_TRUE(files.load(CoreAnsx("<H1>") + tree(common, file("a.wav")) + "</H1>"));
        const CoreVctr::Settings& read = files.program.sections[0].root->getst();
        const auto& [first, second] = read.stages;
        EXPECT_EQ((std::vector{read.offset, read.fadeIn, first.fadeOut, first.length, second.fadeOut,
                               second.length}),
                  expected);
    }
}

TEST(Trees, aFilePathAppliesToTheRestOfItsSection)
{
    // The folder comes before each path that a document names, so IR/ becomes all/IR/.
    ProgramFolder files({.vectorFolder = "all/"});
    std::filesystem::create_directories(files.folder / "all/IR");
    for (const char* name : {"all/IR/a.wav", "all/IR/b.wav", "all/c.wav"})
        files.wave(name, click(100, 3));
    files.text("all/IR/v.xml", vector("", file("b.wav")).str());

    // An element whose file is a document takes in the vector from that document. This one follows
    // the nested vector, so it shows that the FILEPATH set inside that vector is still in force
    // after it ends, and inside v.xml too.
    const CoreAnsx inFile =
        "<ELEMENT><FILENAME>v.xml</FILENAME><CONTROL><SOURCE>MIX1</SOURCE></CONTROL></ELEMENT>";
    // The file on disk is a.wav. The leaf must keep the spelling of the document, A.wav, although
    // the file is found.
    const CoreAnsx nested = tree("", file("A.wav", "<FILEPATH>IR/</FILEPATH>"));
    ASSERT_TRUE(files.load(CoreAnsx("<H1>") + tree("", nested + inFile) + "</H1><H2>" +
                           tree("", file("c.wav")) + "</H2><H4>" + tree("", file("c.wav")) + "</H4>"));
    EXPECT_EQ(files.program.sectionCount, 2);    // H3 is missing, so H4 isn't loaded
    std::vector<CoreAnsx> names;
    for (int i : {0, 1})
        for (const CoreVctr* leaf : files.program.sections[i].leaves)
            names.push_back(leaf->getel()[0].file);
    EXPECT_THAT(names, testing::ElementsAre("all/IR/A.wav", "all/IR/b.wav", "all/c.wav"));
}

// If a file is missing, the log must name it. For a vector's file, it must also name each ELEMENT around it.
TEST(Trees, theLogNamesAMissingFileAndTheElementsAroundIt)
{
    ProgramFolder files;
    // Appending an empty path leaves a separator at the end, so the log's name can follow
    // directly.
    CoreLog_::setpt(files.folder / "");
    CoreLog_::setfn("log");
    CoreLog_::setdb(1, false);
    const CoreAnsx missing =
        "<ELEMENT><FILENAME>no.xml</FILENAME><CONTROL><SOURCE>MIX1</SOURCE></CONTROL></ELEMENT>";
    files.load(CoreAnsx("<H1>") + tree("", missing) + "</H1>");
    files.load(CoreAnsx("<NAME>Silent</NAME><H1>") + tree("", file("no.wav")) + "</H1>");
    CoreLog_::setfn("");
    std::istringstream log(readFile(files.folder / "log").value_or(""));
    std::vector<std::string> lines;
    // Cuts off the start of each line up to the first '>', so that only the message is compared. A
    // line without '>' stays whole, because npos + 1 is 0.
    for (std::string line; std::getline(log, line);)
        lines.push_back(line.substr(line.find('>') + 1));
    EXPECT_THAT(lines, testing::ElementsAre("Error in file no.xml, which is not there", "Error in tag ",
                                            "Error in tag ELEMENT", "Error in tag ", "Error in tag ELEMENT",
                                            "Error in file \"no.wav\", which is not there", " start Silent"));
}

TEST(Trees, aRawSectionFeedsFunctionsSourcesAndClippers)
{
    // RAW2 mixes three files with weights 0, 1 and 2. MIX1 is -1, which its control turns into
    // MINVALUE, 1, so b.wav alone is heard and missing.wav at weight 2 does no harm.
    ProgramFolder files;
    files.text("a.csv", "0.25;\n0.5;\n");
    files.wave("b.wav", {1, 1, 1}, {0.75, 0.5, 0.25});    // only the second channel is used
    const CoreAnsx curves =
        file("a.csv") + file("b.wav", "<WEIGHT>1</WEIGHT>") + file("missing.wav", "<WEIGHT>2</WEIGHT>");
    const CoreAnsx control =
        "<CONTROL><SOURCE>MIX1</SOURCE><MINVALUE>1</MINVALUE><MAXVALUE>2</MAXVALUE></CONTROL>";
    ASSERT_TRUE(files.load(
        CoreAnsx("<A1><MUTELEFT>-1</MUTELEFT></A1><MIX1>-1</MIX1>"
                 "<RAWFUN1><C>RAW2</C><D>RAW2</D></RAWFUN1><RAWFUN2><C>RAW2</C><D>RAW1</D></RAWFUN2>"
                 "<INPUTCLIPPER><FUN>sampled</FUN><RAW2>1</RAW2></INPUTCLIPPER>"
                 "<RAW2>") +
        tree("<MAXVALUE>2</MAXVALUE>", curves, control) +
        "</RAW2>"
        "<RAW4><SINGLE>MIX2</SINGLE><FUN>first(c)</FUN>" +
        tree("", file("a.csv")) + "</RAW4>"));
    CoreProg& program = files.program;
    for (int update = 0; update < 10; ++update)
        program.updte({});
    // Raw sections are found by the number in their tag, less one. Gaps don't matter: RAW1 and
    // RAW3 are missing here, yet RAW2 and RAW4 work.
    const std::span<const double> values = program.raws[1].root->values();
    EXPECT_THAT(std::vector(values.begin(), values.end()),
                testing::Pointwise(testing::DoubleNear(1e-9), {0.75, 0.5, 0.25}));
    EXPECT_TRUE(program.units.rawFunctions[0].isact());
    EXPECT_FALSE(program.units.rawFunctions[1].isact());    // this function's second section is missing
    // first(c) gives 0.25, the first number of a.csv. A source runs from -1 to 1, so 0.25 becomes
    // 2 * 0.25 - 1 = -0.5.
    EXPECT_NEAR(program.units.sources->getsc("MIX2")->getvl(), 2 * 0.25 - 1, 1e-9);
    double samples[] = {0.5, -1.05};    // 0.5 is below the lowest measured level, 0 dB; -1.05 is above it
    program.units.inputClipper.prcss(samples, 2);
    EXPECT_EQ(samples[0], 0.5);
    // The sample takes the section's last value, 0.25, and keeps its own sign.
    EXPECT_NEAR(samples[1], -0.25, 1e-12);
    EXPECT_EQ(*program.aBlock.table->getat(0), 0);
    EXPECT_EQ(*program.aBlock.table->getat(1), 1);
}

// RSINGLE turns a time into the coefficient of a smoother, which depends on the sample rate.
TEST(Trees, rawFunctionsFollowTheSampleRate)
{
    ProgramFolder files;
    files.text("a.csv", "0.01;");
    ASSERT_TRUE(files.load(CoreAnsx("<A1><MUTE>1</MUTE></A1>"
                                    "<RAWFUN1><C>RAW1</C><D>RAW1</D><FUN>RSINGLE</FUN></RAWFUN1>"
                                    "<RAW1><SINGLE>MIX2</SINGLE><FUN>RSINGLE</FUN>") +
                           tree("", file("a.csv")) + "</RAW1>"));
    // Going back to 44100 shows that the coefficient is worked out from the time again, and not
    // from the coefficient before it.
    for (const int rate : {44100, 96000, 44100}) {
        files.program.setrt(rate);
        for (int update = 0; update < 10; ++update)
            files.program.updte({});
        // 0.01 s at 44100 Hz is 441 samples, so the coefficient is exp(-1/441), about 0.99773.
        // Less 0.5 and spread over -1 to 1, the source shows about -0.0045.
        const double coefficient = std::exp(-1 / (rate * 0.01));
        for (const char* source : {"RAWFUN1", "MIX2"})
            EXPECT_NEAR(files.program.units.sources->getsc(source)->getvl(), 2 * (coefficient - 0.5) - 1,
                        1e-9)
                << source << " " << rate;
    }
}

TEST(Trees, updatePeriodsOfRawVectorsAreMultiplesOfTheProgramsPeriod)
{
    ProgramFolder files;
    files.text("a.csv", "1;");
    // A divider is the vector's period over the program's: 20000 / 10000 = 2, while 5000 / 10000
    // is raised to 1. Without a program's period, 20000 gives 882, the samples in 20 ms at 44100
    // Hz. The child's divider counts updates of its parent, 60000 / 20000 = 3, and is -1 if no
    // such period is given.
    const std::tuple<const char*, const char*, int, int> cases[] = {
        {"<PROGRAMRATE>10000</PROGRAMRATE>", "<VECTORPROGRAMRATE>20000</VECTORPROGRAMRATE>", 2, -1},
        {"<PROGRAMRATE>10000</PROGRAMRATE>", "<VECTORPROGRAMRATE>5000</VECTORPROGRAMRATE>", 1, -1},
        {"",
         "<VECTORPROGRAMRATE>20000</VECTORPROGRAMRATE><VECTORSPOTOFFPROGRAMRATE>60000</"
         "VECTORSPOTOFFPROGRAMRATE>",
         882, 3},
        {"<PROGRAMRATE>10000</PROGRAMRATE>", "<PROGRAMRATE>1000</PROGRAMRATE>", 44, -1},
    };
    for (const auto& [program, common, divider, childDivider] : cases) {
        SCOPED_TRACE(common);
        ASSERT_TRUE(files.load(CoreAnsx(program) + "<A1><MUTE>1</MUTE></A1><RAW1>" +
                               tree(common, file("a.csv")) + "</RAW1>"));
        const CoreVctr::Settings& read = files.program.raws[0].root->getst();
        EXPECT_EQ(read.updateDivider, divider);
        EXPECT_EQ(read.childUpdateDivider, childDivider);
    }
}

TEST(Trees, aLoadedResponseStaysValidAfterTheNextOneIsRead)
{
    ProgramFolder files;
    files.text("a.CsV", "0.5;\n-0.25;\n");
    // Before the first open_() there is no response at all. After a failed one there is a response
    // of length 0, so callers have to tell the two apart.
    CoreEnvu reader(files.pool, files.program.services.files);
    EXPECT_EQ(reader.getim(), nullptr);
    EXPECT_EQ(reader.open_("a.csv"), 2);
    // This pointer shares the ownership of the response, so opening another file must not change
    // or free what it points to.
    const CoreSptr<CoreWave> first = reader.getim();
    EXPECT_EQ(reader.open_("missing.wav"), 0);
    EXPECT_EQ(reader.getim()->getdm(), 0);
    EXPECT_EQ(first->getwv(0)[1], -0.25);
}
