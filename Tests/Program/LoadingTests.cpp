#include "ProgramFolder.h"

#include <gtest/gtest.h>

namespace {

constexpr const char* twoClicks = "<H1><ELEMENT><VECTOR>"
                                  "<COMMON><MAXVALUE>100</MAXVALUE><OFFSET>1000</OFFSET><FADEIN>500</FADEIN>"
                                  "<OT1><FADEOUT>1000</FADEOUT><LENGTH>20000</LENGTH></OT1>"
                                  "<OT2><FADEOUT>2000</FADEOUT><LENGTH>100000</LENGTH></OT2></COMMON>"
                                  "<ELEMENT><FILENAME>late.wav</FILENAME></ELEMENT>"
                                  "<ELEMENT><FILENAME>early.wav</FILENAME><WEIGHT>100</WEIGHT></ELEMENT>"
                                  "</VECTOR></ELEMENT></H1>";

}

// What the processor does: an engine convolves the sound with what the root mixes.
TEST(Loading, aProgramOfOneResponseConvolves)
{
    const ProgramFolder::Samples left{0, 1, 0.5, -0.25}, right{0, -1, 0, 0.75};
    ProgramFolder files;
    files.wave("a.wav", left, right);
    ASSERT_TRUE(files.load("<NAME>One</NAME><H1><ELEMENT><VECTOR><COMMON><LENGTH>1000</LENGTH></COMMON>"
                           "<ELEMENT><FILENAME>a.wav</FILENAME></ELEMENT></VECTOR></ELEMENT></H1>"));
    EXPECT_EQ(files.program.header.name, "One");
    for (int update = 0; update < 10; ++update)    // a little of each mix stays in the next
        files.program.updte({});

    CoreVctr& root = *files.program.sections[0].root;
    const CoreProg::CoreHloc& section = files.program.sections[0];
    CoreCnvl engine(files.pool, "H1", nullptr, nullptr, nullptr);
    engine.set__(CoreCnvl::iCdefaultdir, section.block, section.stages[0].length, section.paddedLength,
                 section.stages[1].length, section.sync, 64, false, false);
    engine.setup(root.getuc());
    ASSERT_TRUE(engine.plan_());

    std::vector<double> in(64), out[2]{in, in}, work[4]{in, in, in, in};
    in[0] = 1;
    in[10] = 2;
    CoreTime meters[2];
    engine.vltrr(true, {in.data(), in.data()}, {out[0].data(), out[1].data()}, root.getlc(),
                 {work[0].data(), work[1].data()}, {work[2].data(), work[3].data()}, 64,
                 {meters[0], meters[1]}, {}, 64);
    for (int i = 0; i < 4; ++i) {
        EXPECT_NEAR(out[0][i], left[i], 1e-12);
        EXPECT_NEAR(out[1][i], right[i], 1e-12);
        EXPECT_NEAR(out[0][10 + i], 2 * left[i], 1e-12);
    }
}

TEST(Loading, laysResponsesOverEachOtherAndSizesTheStages)
{
    ProgramFolder files;
    files.wave("late.wav", click(3000, 100));
    files.wave("early.wav", click(3000, 10));
    ASSERT_TRUE(files.load(twoClicks));

    const CoreProg::CoreHloc& section = files.program.sections[0];
    EXPECT_EQ(section.offset, 44);
    EXPECT_EQ(section.usefulLength, 2990);
    EXPECT_EQ(section.stages[0].length, 884);
    EXPECT_EQ(section.stages[1].length, 2990);
    EXPECT_EQ(section.paddedLength, 4096);
    EXPECT_EQ(section.block, 512);
    EXPECT_EQ(files.program.getmo(0), 2946);
    EXPECT_EQ(files.program.streamed.responses, 2);
    EXPECT_EQ(files.program.streamed.bytes, 48000);

    long begin, end;
    for (auto [file, expectedBegin, place] :
         {std::tuple(" LATE.wav", 56, 0), std::tuple("early.wav", 0, 1)}) {
        SCOPED_TRACE(file);
        EXPECT_TRUE(files.program.getrz(file, begin, end));
        EXPECT_EQ(begin, expectedBegin);
        EXPECT_EQ(end, 3000);
        const Stereo samples = *files.response(0, place).samples;
        EXPECT_EQ(samples.left[44], 1);
        EXPECT_EQ(samples.right[44], 1);
    }
    EXPECT_EQ(files.program.services.messages->getrw(1), "Executing H1: 0%");
    EXPECT_EQ(files.program.services.messages->getrw(2), "Executing H1: 50%");
}
