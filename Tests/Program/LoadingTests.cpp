/*
 * Loads small programs from XML text and generated WAV files, and checks what becomes of them: the
 * places of samples, stage lengths, rates, sharing, control values and the state after a failed
 * load. Data goes from the text and the files through `load` into `program.sections`, where the
 * tests read the samples, after a mix by `updte` where they need one. Many tests load repeatedly
 * into one `ProgramFolder`, so the order of the loads matters. Times in the texts are
 * microseconds: at 44100 Hz an OFFSET of 1000 is 44 samples.
 */
#include "FileSource.h"
#include "ProgramFolder.h"
#include "Soon.h"

#include <fstream>
#include <gtest/gtest.h>
#include <numeric>

namespace {

constexpr const char* oneFile = "<H1><ELEMENT><VECTOR><COMMON><LENGTH>1000</LENGTH></COMMON>"
                                "<ELEMENT><FILENAME>a.wav</FILENAME></ELEMENT></VECTOR></ELEMENT></H1>";

// The files get the places 0 and 1 in this order. The second stage's 100000 microseconds are 4410
// samples, more than a file of 3000 samples holds, so such a file ends the stage earlier.
constexpr const char* twoClicks = "<H1><ELEMENT><VECTOR>"
                                  "<COMMON><MAXVALUE>100</MAXVALUE><OFFSET>1000</OFFSET><FADEIN>500</FADEIN>"
                                  "<OT1><FADEOUT>1000</FADEOUT><LENGTH>20000</LENGTH></OT1>"
                                  "<OT2><FADEOUT>2000</FADEOUT><LENGTH>100000</LENGTH></OT2></COMMON>"
                                  "<ELEMENT><FILENAME>late.wav</FILENAME></ELEMENT>"
                                  "<ELEMENT><FILENAME>early.wav</FILENAME><WEIGHT>100</WEIGHT></ELEMENT>"
                                  "</VECTOR></ELEMENT></H1>";

}

// The test does what the processor does: a convolver convolves the sound with the mix of the root.
TEST(Loading, aProgramConvolvesTheSoundWithItsResponse)
{
    // Both peaks are at sample 1, where loading puts the peak of a response without an OFFSET. So
    // the samples keep their places, and the output can be compared with them directly.
    const ProgramFolder::Samples left{0, 1, 0.5, -0.25}, right{0, -1, 0, 0.75};
    ProgramFolder files;
    files.wave("a.wav", left, right);
    ASSERT_TRUE(files.load(CoreAnsx("<NAME>One</NAME>") + oneFile));
    EXPECT_EQ(files.program.header.name, "One");
    for (int update = 0; update < 10; ++update)    // each mix keeps a little of the previous mix
        files.program.updte({});

    CoreVctr& root = *files.program.sections[0].root;
    const CoreProg::CoreHloc& section = files.program.sections[0];
    CoreCnvl convolver(files.pool, "H1", nullptr, nullptr, nullptr);
    // The block and the first stage's length have to be those that loading chose, since the
    // convolver reads the root's response, which was mixed for that layout.
    convolver.set__({.algorithm = CoreCnvl::iCdefaultdir,
                     .block = section.block,
                     .firstLength = section.stages[0].length});
    convolver.setup(root.getuc());
    ASSERT_TRUE(convolver.plan_());

    // `out` copies `in` while it is still silent. The clicks come 10 samples apart, further than
    // the 4 samples of the response reach, so the two echoes don't overlap: `out[0][11]` is 2 * 1.
    std::vector<double> in(64), out[2]{in, in};
    in[0] = 1;
    in[10] = 2;
    CoreTime meters[2];
    convolver.cnvlc({.in = {in.data(), in.data()},
                     .out = {out[0].data(), out[1].data()},
                     .response = root.getlc(),
                     .frames = 64,
                     .meters = {meters[0], meters[1]}});
    for (int i = 0; i < 4; ++i) {
        EXPECT_NEAR(out[0][i], left[i], 1e-12);
        EXPECT_NEAR(out[1][i], right[i], 1e-12);
        EXPECT_NEAR(out[0][10 + i], 2 * left[i], 1e-12);
    }
}

TEST(Loading, alignsThePeaksOfResponsesAndSizesTheStages)
{
    ProgramFolder files;
    files.wave("late.wav", click(3000, 100));
    files.wave("early.wav", click(3000, 10));
    ASSERT_TRUE(files.load(twoClicks));

    const CoreProg::CoreHloc& section = files.program.sections[0];
    // 1000 microseconds are 44.1 samples, cut to 44. The early response has the most samples from
    // its peak on, 3000 - 10 = 2990, and that limits the second stage. 4096 is the next power of
    // two, and 2990 - 44 gives the 2946 below.
    EXPECT_EQ(section.offset, 44);
    EXPECT_EQ(section.usefulLength, 2990);
    EXPECT_EQ(section.stages[0].length, 884);
    EXPECT_EQ(section.stages[1].length, 2990);
    EXPECT_EQ(section.paddedLength, 4096);
    EXPECT_EQ(section.block, 512);
    EXPECT_EQ(files.program.getmo(0), 2946);
    EXPECT_EQ(files.program.streamed.responses, 2);
    // 8 bytes for each of the 2 * 3000 frames.
    EXPECT_EQ(files.program.streamed.bytes, 48000);

    // Each peak has to land on sample 44. The late one has 100 samples before it, so its part
    // begins at 100 - 44 = 56. The early one has only 10, so its part begins at 0 and 34 silent
    // samples go before it. The lookup ignores case and a leading blank.
    for (auto [file, begin, place] : {std::tuple(" LATE.wav", 56, 0), std::tuple("early.wav", 0, 1)}) {
        SCOPED_TRACE(file);
        const auto part = files.program.getrz(file);
        ASSERT_TRUE(part);
        EXPECT_EQ(part->begin, begin);
        EXPECT_EQ(part->end, 3000);
        const Stereo samples = *files.response(0, place).samples;
        EXPECT_EQ(samples.left[44], 1);
        EXPECT_EQ(samples.right[44], 1);
    }
    // The percentage counts the finished responses: none of two, then one of two.
    EXPECT_EQ(files.program.services.messages->getrw(1), "Executing H1: 0%");
    EXPECT_EQ(files.program.services.messages->getrw(2), "Executing H1: 50%");
}

TEST(Loading, fadesEndAtTheLimitsOfTheirStages)
{
    ProgramFolder files;
    files.wave("a.wav", click(3000, 0));
    // 2000000000 microseconds are 88.2 million samples at 44100 Hz, and their product with the
    // rate exceeds 32 bits. The stages and the buffer must still stay near the 3000 samples of the
    // file.
    for (const char* fade : {"FADEIN", "FADEOUT"}) {
        ASSERT_TRUE(files.load(
            CoreAnsx("<H1><ELEMENT><VECTOR><COMMON><LENGTH>1000</LENGTH><") + fade + ">2000000000</" + fade +
            "></COMMON><ELEMENT><FILENAME>a.wav</FILENAME></ELEMENT></VECTOR></ELEMENT></H1>"));
        const CoreProg::CoreHloc& section = files.program.sections[0];
        EXPECT_LE(std::max(section.stages[1].length, section.stages[0].length), 10'000) << fade;
        EXPECT_LE(section.bufferLength, 10'000) << fade;
    }
}

TEST(Loading, convertsTheRateOfResponsesThatAreNeitherLongNorMarkers)
{
    ProgramFolder files;
    // 3000 samples at 22050 Hz last 136054 microseconds, so a limit of 136000 keeps the file's
    // rate and one of 137000 lets it be converted. 9600 samples at 96000 Hz last 100000, just
    // within 101000. The rows with 7 and 8 samples show where a marker ends and a response begins.
    const struct {
        int length, from;
        bool fileRate;
        const char* keys;
        long limit;
        int rate;
        bool marker;
    } cases[] = {
        {3000, 22050, false, "", 9'000'000, 44100, false},
        {3000, 22050, false, "", 136'000, 22050, false},    // the response lasts longer than the limit
        {3000, 22050, false, "", 137'000, 44100, false},
        {3000, 22050, true, "", 9'000'000, 22050, false},
        {3000, 22050, false, "<FORCEDISABLERATECONVERSION>1</FORCEDISABLERATECONVERSION>", 9'000'000, 22050,
         false},
        {7, 22050, false, "", 9'000'000, 22050, true},
        {8, 22050, false, "", 9'000'000, 44100, false},
        {9600, 96000, false, "", 101'000, 44100, false},    // the limit is a duration, not a sample count
    };
    for (const auto& [length, from, fileRate, keys, limit, rate, marker] : cases) {
        SCOPED_TRACE(testing::Message() << length << " " << fileRate << " " << keys << " " << limit);
        // The peak is the first sample, so nothing before it is dropped and the useful length is
        // the whole file, scaled by the rates: 3000 * 44100 / 22050 = 6000, and 9600 becomes 4410.
        files.wave("a.wav", click(length, 0), {}, from);
        files.program.setup.rateConversionLimit = limit;
        ASSERT_TRUE(files.load(CoreAnsx(keys) + oneFile, {.fileRate = fileRate}));
        EXPECT_EQ(files.program.streamed.fileRate, from);
        EXPECT_EQ(files.program.streamed.convertedRate, rate);
        EXPECT_EQ(files.program.sections[0].usefulLength, length * long{rate} / from);
        EXPECT_EQ(files.program.sections[0].marker, marker);
    }
}

TEST(LoadingThreads, readTheResponsesInParallel)
{
    constexpr int count = 40;
    ProgramFolder files;
    CoreAnsx elements;
    for (int i = 0; i < count; ++i) {
        // Each file has its own length and height. The peak lands on sample 1, so the height found
        // there tells whether the response at place `i` came from file `i`, in whatever order the
        // files were read.
        files.wave("r" + std::to_string(i), click(500 + i, 10, i + 1));
        elements += CoreAnsx("<ELEMENT><FILENAME>r") + i + "</FILENAME></ELEMENT>";
    }
    const auto load = [&] {
        return files.load(CoreAnsx("<H1><ELEMENT><VECTOR><COMMON><MINVALUE>0</MINVALUE></COMMON>") +
                          elements + "</VECTOR></ELEMENT></H1>");
    };
    ASSERT_TRUE(load());
    for (int i = 0; i < count; ++i)
        EXPECT_EQ(Stereo(*files.response(0, i).samples).right[1], i + 1);

    // A file that is cut short still loads, but one that isn't a WAV file makes the whole load
    // fail, though the other 39 are sound.
    const std::string whole = readFile(files.folder / "r20").value();
    files.text("r20", whole.substr(0, 1000));    // the header states more samples
    EXPECT_TRUE(load());
    files.text("r20", "no sound");
    EXPECT_FALSE(load());
}

TEST(Loading, theSecondPartOfAHybridSectionGoesOnWhereTheFirstStageEnds)
{
    ProgramFolder files;
    ProgramFolder::Samples ramp(3000);
    std::iota(ramp.begin(), ramp.end(), 1);
    files.wave("late.wav", ramp);
    files.wave("early.wav", ramp);
    ASSERT_TRUE(files.load(CoreAnsx("<FORCEHYBRID>1</FORCEHYBRID><RAWMODE>1</RAWMODE>") + twoClicks));
    // The second part has the index after the ten regular sections.
    const short hybrid = files.program.setup.sections;
    // Sample k of the ramp is k + 1, so a value tells its place in the file. With 44 silent
    // samples in front, sample i holds i - 43; the second part is silent up to the joint and then
    // goes on with the same values, 841 at sample 884. The range from 100 to 2900 leaves out the
    // fades at both ends.
    const auto joinsAt = [&](long joint) {
        const StereoBuffer& first = *files.response(0).samples;
        const StereoBuffer& second = *files.response(hybrid).samples;
        for (long i = 100; i < 2900; ++i)
            if (Stereo(first).left[i] != i - 43 || Stereo(second).left[i] != (i < joint ? 0 : i - 43))
                return false;
        return true;
    };
    EXPECT_EQ(files.program.getod(0, 0), 884);
    EXPECT_TRUE(joinsAt(884));

    // The joint moves without another load. Setting the same length again changes nothing, which
    // `false` reports.
    EXPECT_TRUE(files.program.setod(0, 0, 2000));
    EXPECT_TRUE(joinsAt(2000));
    EXPECT_FALSE(files.program.setod(0, 0, 2000));
}

TEST(Loading, stagesStayWithinTheLoadedResponses)
{
    CoreProg::Setup setup;
    ProgramFolder files(setup);
    // With these limits above the requested 1'000'000, only the length of the responses can hold
    // the stages back.
    files.program.setup.stageLimits[0] = files.program.setup.stageLimits[1] = 2'000'000;
    files.wave("late.wav", click(29998, 0));
    files.wave("early.wav", click(10, 0));
    ASSERT_TRUE(files.load(twoClicks));
    CoreProg& program = files.program;

    // Stage 0 gets a second turn after stage 1 has grown. The response of 10 samples is mixed over
    // the same length as the long one, so it needs a buffer that reaches as far.
    for (short stage : {0, 1, 0}) {
        program.setod(0, stage, 1'000'000);
        program.setot(0, stage);
        program.updte({});    // reads as many samples of each response as the stage is long
        EXPECT_LE(program.getod(0, stage), files.response(0).samples->size());
        EXPECT_GE(program.getod(0, stage), 29996);
    }

    // The value is held between 1 and `getmo`, so neither a huge number nor 0 gets through.
    program.setco(0, 1'000'000);
    EXPECT_EQ(program.getco(0), program.getmo(0));
    program.setco(0, 0);
    EXPECT_EQ(program.getco(0), 1);

    // The table has 11 entries. 1 and 10 are in it but not loaded, while -1, 11 and 1000 are
    // outside. For all of them the setters do nothing and the getters give 0.
    for (short absent : {-1, 1, 10, 11, 1000}) {    // a client may ask for any section
        program.setot(absent, 0);
        program.setco(absent, 100);
        program.setn3(absent, true);
        EXPECT_FALSE(program.setod(absent, 0, 100));
        EXPECT_EQ(program.getod(absent, 0) + program.getib(absent, 0, true) + program.getmo(absent), 0);
    }
    EXPECT_EQ(program.getib(0, 2, false), 0);
}

TEST(Loading, aFailedLoadLeavesNothingBehind)
{
    // The VECTOR stays open here, and each text that uses it has to close it.
    const CoreAnsx vector = "<VECTOR><COMMON><LENGTH>1</LENGTH></COMMON>";
    const auto section = [](const CoreAnsx& element) {
        return CoreAnsx("<H1><ELEMENT>") + element + "</ELEMENT></H1>";
    };
    const CoreAnsx elementFile = "<CONTROL><SOURCE>MIX1</SOURCE></CONTROL>";
    // Each text fails at another point, from the missing sections to the second section, by which
    // time the first has been loaded and has to be removed again. The elements of one vector are
    // either files or vectors, not both.
    const std::pair<const char*, CoreAnsx> broken[] = {
        {"nothing to play", "<NAME>a</NAME>"},
        {"a section without an element", "<H1><OFFSET>1</OFFSET></H1>"},
        {"a root that is a file", section("<FILENAME>a.wav</FILENAME>")},
        {"a vector without settings",
         section("<VECTOR><ELEMENT><FILENAME>a.wav</FILENAME></ELEMENT></VECTOR>")},
        {"a missing response", section(vector + "<ELEMENT><FILENAME>b.wav</FILENAME></ELEMENT></VECTOR>")},
        {"a response outside", section(vector + "<ELEMENT><FILENAME>../a.wav</FILENAME></ELEMENT></VECTOR>")},
        {"a missing vector file", section(elementFile + "<FILENAME>b.xml</FILENAME>")},
        {"a vector file that names itself", section(elementFile + "<FILENAME>itself.xml</FILENAME>")},
        {"a file beside a vector", section(vector + "<ELEMENT><FILENAME>a.wav</FILENAME></ELEMENT><ELEMENT>" +
                                           vector + "</VECTOR></ELEMENT></VECTOR>")},
        {"a second section that fails", CoreAnsx(oneFile) + "<H2><ELEMENT></ELEMENT></H2>"},
    };
    ProgramFolder files;
    files.wave("a.wav", click(100, 3));
    files.text(
        "itself.xml",
        (vector + "<ELEMENT>" + elementFile + "<FILENAME>itself.xml</FILENAME></ELEMENT></VECTOR>").str());
    // Taken before the first load. From the second row on, the failing load replaces a program
    // that plays, and the memory must still fall back to this value, so the old program has to go
    // as well.
    const long memory = files.pool->getma();
    for (const auto& [what, text] : broken) {
        SCOPED_TRACE(what);
        EXPECT_FALSE(files.load(text));
        EXPECT_FALSE(files.program.loaded);
        EXPECT_EQ(files.program.sectionCount, 0);
        EXPECT_EQ(files.pool->getma(), memory);
        // The same object must load and mix a good program right after the failure.
        EXPECT_TRUE(files.load(oneFile));
        files.program.updte({});
    }
    EXPECT_FALSE(files.program.load_(nullptr, {}));
}

TEST(Loading, acceptsEmptySectionsAndLimitsTheirSyncRanges)
{
    ProgramFolder files;
    const CoreAnsx empty = "<ELEMENT><VECTOR><COMMON><OFFSET>1000</OFFSET></COMMON></VECTOR>"
                           "<CONTROL><SOURCE>MIX1</SOURCE><BUSSOURCE>BUS1</BUSSOURCE></CONTROL></ELEMENT>";
    const auto sync = [](const char* begin, const char* end) {
        return CoreAnsx("<SYNCBEGIN>") + begin + "</SYNCBEGIN><SYNCEND>" + end + "</SYNCEND>";
    };
    ASSERT_TRUE(files.load("<H1>" + empty + sync("5", "3") + "</H1><H2>" + empty + sync("0.0", "32767") +
                           "</H2><H3>" + empty + sync("-4", "3") + "</H3><H4>" + empty +
                           "<SYNCBEGIN>2</SYNCBEGIN></H4>"));
    files.program.updte({});
    // A section without responses still has a mix that can be read, and it is silent.
    EXPECT_EQ(*files.program.sections[0].root->getlc().left, 0);
    // -1 and -1 mean no range. That is the result if the end comes before the begin, if the begin
    // is negative or if one of them is missing. An end that is too high is lowered to 31 instead.
    for (const auto& [section, begin, end] : {std::tuple(0, -1, -1), {1, 0, 31}, {2, -1, -1}, {3, -1, -1}}) {
        EXPECT_EQ(files.program.sections[section].sync.begin(), begin) << section;
        EXPECT_EQ(files.program.sections[section].sync.end(), end) << section;
    }
}

TEST(Loading, programsShareResponsesThatTheyLoadInTheSameWay)
{
    const auto elements = std::make_shared<CorePlel>();
    ProgramFolder a({}, elements), b({}, elements);
    // Both programs must read the same folder and use the same `elements`, or they would have
    // nothing to share.
    b.program.services.files = a.program.services.files;
    a.wave("a.wav", click(3000, 10));
    const auto section = [](int offset, const CoreAnsx& more = {}) {
        return CoreAnsx("<H1><ELEMENT><VECTOR><COMMON><OFFSET>") + offset +
               "</OFFSET></COMMON><ELEMENT><FILENAME>a.wav</FILENAME></ELEMENT></VECTOR>" + more +
               "</ELEMENT></H1>";
    };
    // This limiter changes the responses, so that they can't be shared.
    const CoreAnsx limited = "<CONTROL><GAINLIMITER>1</GAINLIMITER></CONTROL>";

    ASSERT_TRUE(a.load(section(1000), {.share = true}));
    // Sharing shows in the pointers: both programs hold the same samples, not equal ones. It takes
    // the same file contents, the same OFFSET, no limiter and the `share` flag.
    const auto sharedBy = [&](const CoreAnsx& text, bool share) {
        EXPECT_TRUE(b.load(text, {.share = share}));
        return a.response(0).samples == b.response(0).samples;
    };
    EXPECT_TRUE(sharedBy(section(1000), true));
    EXPECT_FALSE(sharedBy(section(1000), false));
    EXPECT_FALSE(sharedBy(section(1000, limited), true));
    EXPECT_FALSE(sharedBy(section(2000), true));
    a.wave("a.wav", click(3000, 10, 0.5));    // replaces the file while the first program plays it
    EXPECT_FALSE(sharedBy(section(1000), true));
    EXPECT_EQ(Stereo(*b.response(0).samples).left[44], 0.5);
    a.wave("a.wav", click(3000, 10));
    // The first program was loaded once, at the top. Neither the changed file nor the loads of the
    // second program may alter the samples it holds: its peak is still 1 at sample 44, while the
    // second has its own at 88, for 2000 microseconds.
    EXPECT_FALSE(sharedBy(section(2000), true));
    EXPECT_EQ(Stereo(*a.response(0).samples).left[44], 1);
    EXPECT_EQ(Stereo(*b.response(0).samples).left[88], 1);
}

TEST(Loading, readsAFileThatAnotherProgramHasLoadedOnlyIfItHasChanged)
{
    const auto elements = std::make_shared<CorePlel>();
    ProgramFolder a({}, elements), b({}, elements);
    const auto files = b.program.services.files = a.program.services.files;
    const auto write = [&](double height) { a.wave("a.wav", click(100'000, 10, height)); };
    write(0.5);
    // The archive takes in the file while its height is 0.5. The writes below change only the file
    // in the folder, so `packed.wav` has to keep 0.5.
    files->addit("packed.wav", a.folder / "a.wav", false);
    files->coall();
    ASSERT_TRUE(files->savea(a.folder / "a.v2s", ArchiveChecksum::none, CoreXmlm::plain));
    ASSERT_TRUE(files->loada(a.folder / "a.v2s"));

    const auto bytesRead = [](auto act) {
        // On Linux the first line of this file is `rchar`, the bytes that the process has asked to
        // read. It also counts reads that the page cache answers, so the result doesn't depend on
        // what is cached.
        const auto soFar = [] {
            std::string name;
            long bytes = 0;
            std::ifstream("/proc/self/io") >> name >> bytes;
            return bytes;
        };
        const long before = soFar();
        act();
        return soFar() - before;
    };
    const auto peak = [](ProgramFolder& program, const CoreAnsx& file) {
        EXPECT_TRUE(program.load(
            CoreAnsx("<H1><ELEMENT><VECTOR><COMMON><OFFSET>1000</OFFSET></COMMON><ELEMENT><FILENAME>") +
                file + "</FILENAME></ELEMENT></VECTOR></ELEMENT></H1>",
            {.share = true}));
        return program.response(0).peak;
    };

    for (const double height : {0.25, 0.75, 1.0}) {    // quick writes may not change the modification time
        // Each height differs from the one before, while the length stays the same. A program that
        // relied on the file's size and an unchanged time would return the previous peak.
        write(height);
        EXPECT_EQ(peak(a, "a.wav"), height);
        EXPECT_EQ(peak(b, "a.wav"), height);
    }
    EXPECT_EQ(peak(a, "packed.wav"), 0.5);
    EXPECT_EQ(peak(b, "packed.wav"), 0.5);

    // More than 2 seconds after its last change, a file's size and times identify it. So the second program
    // doesn't read it again.
    ASSERT_TRUE(soon([&] { return bytesRead([&] { sourceOf(*files->open_("a.wav")); }) < 1000; }));
    // Both programs have moved on to `packed.wav`, so the first has to read this file anew. The
    // second then takes the samples from the first and must need less than a quarter of those
    // reads.
    const long first = bytesRead([&] { peak(a, "a.wav"); });
    EXPECT_LT(bytesRead([&] { EXPECT_EQ(peak(b, "a.wav"), 1); }), first / 4);
}

TEST(Loading, mixControlsKeepTheirValuesIfTheProgramOrTheProcessorSaysSo)
{
    ProgramFolder files;
    // An A block is enough for a program to load without any response.
    const CoreAnsx muted = "<A1><MUTE>1</MUTE></A1>";
    const CoreIfce& mix = files.program.units.controls[0];
    // The rows build on each other, since all load into one program. The fourth keeps the 0.5 of
    // the third. In the fifth, the program's own FORCEMEMORY lets its 0.75 replace the kept value.
    // Without a value and without keeping, the control ends up invalid, at -1. A decimal comma is
    // read like a point.
    const struct {
        const char* keys;
        bool keep;
        double value;
        bool valid;
    } loads[] = {
        {"<MIX1>0,25</MIX1>", false, 0.25, true},
        {"<MIX1>0.0</MIX1>", false, 0, true},
        {"<MIX1>0.5</MIX1>", false, 0.5, true},
        {"<MIX1>0.75</MIX1>", true, 0.5, true},
        {"<MIX1>0.75</MIX1><FORCEMEMORY>1</FORCEMEMORY>", true, 0.75, true},
        {"<MIX1>0.1</MIX1>", true, 0.75, true},    // FORCEMEMORY of the previous program keeps its value
        {"", false, -1, false},
    };
    for (const auto& [keys, keep, value, valid] : loads) {
        SCOPED_TRACE(keys);
        ASSERT_TRUE(files.load(muted + keys, {.keepMixControls = keep}));
        EXPECT_EQ(mix.getiv(true), value);
        EXPECT_EQ(mix.isval(true), valid);
    }
}

TEST(Loading, gainsThatNoProgramHasSetLeaveTheSoundAsItIs)
{
    ProgramFolder files;
    for (const int number : {8, 9}) {
        CoreIfce& gain = files.program.units.controls[number];
        ASSERT_TRUE(files.load("<A1><MUTE>1</MUTE></A1>"));
        EXPECT_EQ(gain.getvl(false, false), 0.5);
        // The second load names no gain either, so it must leave the user's position alone and not
        // go back to 0.5.
        gain.setvl(0.25, false);
        ASSERT_TRUE(files.load("<A1><MUTE>1</MUTE></A1>"));
        EXPECT_EQ(gain.getvl(false, false), 0.25) << "where the user has put it";
    }
}

TEST(Loading, controlValuesAndTheElementNameAreLoadedAsTheyWereSaved)
{
    ProgramFolder files;
    ASSERT_TRUE(files.load(
        "<A1><MUTE>1</MUTE></A1><MIX1>1</MIX1><MIX1>0.5</MIX1><GAININ>-6</GAININ><GAINOUT>0.0</GAINOUT>"));
    files.program.units.controls[0].setvl(0.5, true);
    // The saves change this tree in place and the loads read it again, so the reference stays
    // valid through the loop.
    const CoreNode& element = *files.document.getrt()->getcd("PROGRAM");
    // Several rounds show that saving and loading don't drift: the texts "0.0" and "-6" come back
    // as they were written, not reformatted.
    for (int save = 0; save < 3; ++save) {
        files.program.chgmx(*files.document.getrt());
        files.program.chgmd(*files.document.getrt(), 0, "element", "");
        ASSERT_TRUE(files.program.load_(files.document.getrt(), {}));
        EXPECT_EQ(element.getcc("MIX1"), 1);
        EXPECT_EQ(element.getls("GAINOUT"), "0.0");
        EXPECT_EQ(element.getls("GAININ"), "-6");
        EXPECT_TRUE(files.program.units.controls[0].isval(true));
        EXPECT_EQ(files.program.units.controls[0].getiv(true), 0);
        EXPECT_EQ(files.program.header.elementNumber, 0);
        EXPECT_EQ(files.program.header.elementName, "element");
    }
    // With the number -2 the name isn't written, so the one from the loop stays.
    files.program.chgmd(*files.document.getrt(), -2, "other", "other");
    EXPECT_EQ(element.getls("TESSILELEMENTNAME"), "element");
}

TEST(Loading, aProgramStatesWhichEngineVersionsItIsFor)
{
    ProgramFolder files;
    for (const auto& [window, fits] : {std::pair("", true),
                                       {"<VF>1.4.440</VF>", true},
                                       {"<VF>1.5.0</VF>", false},
                                       {"<VT>1.10.000</VT>", false}}) {
        // A program outside its window still loads; only `bvers` tells that it doesn't fit.
        ASSERT_TRUE(files.load(CoreAnsx("<A1><MUTE>1</MUTE></A1>") + window));
        EXPECT_EQ(files.program.bvers(), fits) << window;
    }
}
