/*
 * Checks what surrounds the convolution itself. It covers which algorithm set__() settles on and
 * what the convolver then reports, how vltry() and cnvsy() combine their results with earlier
 * output, and how the static functions copy, fade, scale and mix elements. The Pieces fixture uses
 * a response of a single 1, so the output shows directly which gains and powers were applied. The
 * last tests cover the floating-point mode that CoreDnrm sets for a thread, and a GPU bridge whose
 * library can't be used.
 */
#include "ConvolverRig.h"
#include "CoreCubr.h"
#include "CoreDnrm.h"
#include "SimdInterface.h"
#include "TemporaryFolder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <dlfcn.h>

namespace {

TEST(AlgorithmChoice, fallsBackToAnAlgorithmThatCanRun)
{
    enum { direct = 2, block = 128, noLatency = true };    // values of `granularity`, and of `zeroLatency`
    struct Case {
        int algorithm;
        bool zeroLatency, partitionedLatency, refused;
        int granularity, samplesPerCall;
    };
    // A refused choice sets error() but still leaves usable values: 10 without latency keeps its
    // block of 4096, while 2 without latency and numbers such as -1 or 27 end at one sample per
    // call. With partitionedLatency, algorithm 20 takes 512 samples per call instead of the
    // block's 4096.
    constexpr Case cases[] = {
        {0, false, false, false, direct, 1},        {2, false, false, false, direct, 2},
        {2, noLatency, false, true, direct, 1},     {3, noLatency, false, false, direct, 1},
        {10, false, false, false, block, 4096},     {10, noLatency, false, true, block, 4096},
        {20, noLatency, false, false, block, 4096}, {20, false, true, false, block, 512},
        {6, false, false, true, block, 4096},       {16, false, false, true, block, 4096},
        {12, false, false, true, block, 4096},    // this algorithm needs a GPU, and there is none
        {17, noLatency, false, false, direct, 1},   {-1, false, false, true, direct, 1},
        {27, false, false, true, direct, 1},        {30000, false, false, true, direct, 1}};
    for (const Case& with : cases) {
        SCOPED_TRACE(with.algorithm);
        CoreCnvl cnvl(std::make_shared<CorePool>(), "H1", nullptr, nullptr, nullptr);
        const int answer = cnvl.set__({.algorithm = with.algorithm,
                                       .block = 4096,
                                       .firstLength = 512,
                                       .secondLength = 6000,
                                       .paddedLength = 8192,
                                       .hostBlock = 512,
                                       .zeroLatency = with.zeroLatency,
                                       .partitionedLatency = with.partitionedLatency});
        // The caller gets the samples per call both as the answer of set__() and later from
        // getcb(), and the two must agree.
        EXPECT_EQ(answer, with.samplesPerCall);
        EXPECT_EQ(cnvl.getcb(), with.samplesPerCall);
        EXPECT_EQ(cnvl.error(), with.refused);
        EXPECT_EQ(cnvl.getmp(), with.granularity);
        EXPECT_EQ(cnvl.getbe(), with.granularity == block);
        EXPECT_FALSE(cnvl.getpt());
        EXPECT_EQ(cnvl.getbv(), CoreAnsx("N/A"));
    }
}

TEST(AlgorithmChoice, usesTheDefaultBlockAlgorithmThatIsSet)
{
    CoreCnvl cnvl(std::make_shared<CorePool>(), "H1", nullptr, nullptr, nullptr);
    EXPECT_EQ(cnvl.getdb(), 20);
    // setdb() ignores numbers that can't be the default and keeps the old one.
    for (short unfit : {-1, 3, 27})
        cnvl.setdb(unfit);
    EXPECT_EQ(cnvl.getdb(), 20);
    cnvl.setdb(10);
    // A block of -1 is answered with -1 and an error; the next set__() with proper values works
    // again.
    EXPECT_EQ(cnvl.set__({.algorithm = 6, .block = -1}), -1);
    EXPECT_TRUE(cnvl.error());
    long key = 0;
    int longestCall = 0;
    cnvl.set__({.algorithm = 6, .block = 256, .secondLength = 1000, .paddedLength = 1024});
    ASSERT_TRUE(cnvl.plan_());
    EXPECT_FALSE(cnvl.getci(key, longestCall));    // algorithm 10 replaces 6, and can't share spectra
}

TEST(AlgorithmChoice, isSilentWithoutAKernel)
{
    ConvolverRig rig(10, 100);
    // Plays before plan_() has run. The output starts as zeros and must still be zeros at the end,
    // after clear(), planc() and a set__() with default values.
    rig.play(0, 2048, 1024);
    rig.cnvl.clear(true);
    EXPECT_TRUE(rig.cnvl.planc());
    rig.cnvl.set__();
    EXPECT_FALSE(rig.cnvl.plan_());
    EXPECT_EQ(rig.output[0], Samples(20000));
}

// The response doesn't change the sound, so tests see what happens before and after the convolution.
struct Pieces : testing::Test {
    Pieces()
    {
        // EXPECT, because GoogleTest's ASSERT macros return from the function and can't be used in
        // a constructor.
        EXPECT_TRUE(rig.cnvl.plan_());
        rig.setResponse(0, {1.0});
        rig.setResponse(1, {1.0});
        // Each window value is its own index. As the left input is 1 throughout, an output sample
        // tells which window position was read for it.
        for (int i = 0; i < 512; ++i)
            window[i] = i;
        std::ranges::fill(rig.input[0], 1.0);
        std::ranges::fill(rig.output[0], 0.0);
    }
    Stereo y() { return {rig.y[0].data(), rig.y[1].data()}; }
    Stereo work() { return {rig.work[0].data(), rig.work[1].data()}; }

    ConvolverRig rig{10, 1};
    Samples window = Samples(512);
};

TEST_F(Pieces, sumUpAPowerSeries)
{
    rig.input[0] = noise(3, 20000);
    // The buffers behind `power` and `answer` stay the same between calls, since each term is made
    // from the power that the call before has left.
    const auto term = [&](bool restart, bool first) {
        rig.cnvl.vltry(restart, first, rig.pieceAt(0, 2048), {.power = work(), .answer = y()});
    };
    // The calls add x, x² and x³. The restart then begins again with x, and the last call adds x²,
    // which gives 2x + 2x² + x³.
    term(false, true);
    term(false, false);
    term(false, false);
    term(true, false);
    term(false, false);
    for (int i : {0, 1000, 2047}) {
        const double x = rig.input[0][i];
        EXPECT_NEAR(rig.output[0][i], 2 * x + 2 * x * x + x * x * x, 1e-12);
    }
    // The calls cover 2048 frames, so the sample after them must be untouched.
    EXPECT_EQ(rig.output[0][2048], 0.0);
}

TEST_F(Pieces, readTheFadeWindowOfACrossfadeBackwards)
{
    // Replaces the rig's block of 1024 by 64, so the call with 256 frames below spans four blocks.
    rig.cnvl.set__({.algorithm = 10, .block = 64, .secondLength = 1, .paddedLength = 64});
    ASSERT_TRUE(rig.cnvl.plan_());
    // The convolver has new settings and must read the response again.
    rig.changed = true;

    Samples copies[2] = {Samples(256), Samples(256)};
    const auto play = [&](bool assign, long& position, int frames) {
        rig.cnvl.cnvsy(assign, rig.pieceAt(0, frames),
                       {.inputCopy = {copies[0].data(), copies[1].data()}, .faded = work(), .answer = y()},
                       window.data(), position);
    };
    // The window is read backwards. From position 10, it would end too soon for 64 frames, so reading begins
    // at 63.
    long position = 10;
    play(false, position, 64);
    EXPECT_NEAR(rig.output[0][0], 63, 1e-9);
    EXPECT_NEAR(rig.output[0][63], 0, 1e-9);
    // Reading began at 63 and went down by one for each of the 64 frames, so the position ends one
    // before the window's start.
    EXPECT_EQ(position, -1);

    position = 100;
    play(true, position, 16);
    // With `assign`, 100 replaces the 63 that the first call left here. The position also stays at
    // 100, so the next call reads the same part of the window.
    EXPECT_NEAR(rig.output[0][0], 100, 1e-9);
    EXPECT_NEAR(rig.output[0][15], 85, 1e-9);
    EXPECT_NEAR(rig.output[0][16], 47, 1e-9);    // the call doesn't change samples after its 16 frames
    EXPECT_EQ(position, 100);
    EXPECT_EQ(copies[0][15], 1.0);
    EXPECT_EQ(copies[0][16], 0.0);

    std::ranges::fill(rig.output[0], 0.0);
    play(false, position, 256);
    // Reading goes from 100 down to 0 at sample 100, starts again at 63 with sample 101, reaches 0
    // at 164, and starts again at 63 with 165.
    for (auto [sample, gain] : {std::pair{0, 100}, {100, 0}, {101, 63}, {164, 0}, {165, 63}})
        EXPECT_NEAR(rig.output[0][sample], gain, 1e-9) << sample;
    EXPECT_EQ(copies[0][16], 0.0);    // the input is only copied if `assign` is true

    // From position 3, the window would end too soon for 8 frames, so reading begins at 7.
    position = 3;
    play(true, position, 8);
    EXPECT_NEAR(rig.output[0][0], 7, 1e-9);
}

TEST(Elements, areCopiedScaledAndFaded)
{
    constexpr double tiny = 1e-310;
    const StereoBuffer element(std::make_shared<CorePool>(), 8);
    const auto [left, right] = Stereo(element);
    const Samples ones(8, 1.0), subnormal(8, tiny), ramp = {0.0, 0.5};
    const auto holds = [&](std::initializer_list<double> expected) {
        return std::equal(expected.begin(), expected.end(), Stereo(element).left);
    };

    CoreCnvl::copy1(left, ones.data(), 8, 0, false);
    CoreCnvl::copy1(right, ones.data(), 8, 0, false);
    // A null source writes zeros, here to samples 3 and 4. The next call puts a subnormal number
    // at sample 5, which copy1() keeps as it is.
    CoreCnvl::copy1(left, nullptr, 2, 3, true);
    CoreCnvl::copy1(left, subnormal.data(), 1, 5, false);
    EXPECT_TRUE(holds({1, 1, 1, 0, 0, tiny, 1, 1}));
    // Fades of length 0 change nothing, so their windows may be null.
    CoreCnvl::fade1(8, element, 0, nullptr, 0, nullptr);
    EXPECT_TRUE(holds({1, 1, 1, 0, 0, tiny, 1, 1}));
    // Both ramps are read forwards: samples 0 and 1 are multiplied by 0 and 0.5, and so are
    // samples 6 and 7. The subnormal sample 5 becomes zero although it lies outside both fades.
    CoreCnvl::fade1(8, element, 2, ramp.data(), 2, ramp.data());
    EXPECT_TRUE(holds({0, 0.5, 1, 0, 0, 0, 0, 0.5}));
    CoreCnvl::adj_1(element, 8, 4.0);
    EXPECT_TRUE(holds({0, 2, 4, 0, 0, 0, 0, 2}));
}

TEST(Elements, areMixedAsTheirControlsSay)
{
    struct Case {
        const char* name;
        bool controlled, panned;
        VECTORMIXSTRUCT mix;
        double left, right;
    };
    // The target holds 8 and 16; the elements hold 1, 2, 3 on the left and 10, 20, 30 on the right.
    const Case cases[] = {
        {"none chosen", true, false, {.liquid = 0.5}, 4, 8},
        {"two chosen",
         true,
         false,
         {.liquid = 0.5, .lowWeight = 0.5, .highWeight = 2, .lowIndex = 0, .highIndex = 2},
         4 + 0.5 + 6,
         8 + 5 + 60},
        {"all", false, false, {.gain = 2}, 12, 120},
        {"turned",
         true,
         true,
         {.leftToLeft = 0.25,
          .leftToRight = 0.5,
          .rightToLeft = 0.1,
          .rightToRight = 1,
          .lowWeight = 2,
          .lowIndex = 1},
         2 * (0.25 * 2 + 0.1 * 20),
         2 * (0.5 * 2 + 20)},
    };
    Samples lefts[] = {{1, 1}, {2, 2}, {3, 3}}, rights[] = {{10, 10}, {20, 20}, {30, 30}};
    double* const left[] = {lefts[0].data(), lefts[1].data(), lefts[2].data()};
    double* const right[] = {rights[0].data(), rights[1].data(), rights[2].data()};
    for (const Case& with : cases) {
        SCOPED_TRACE(with.name);
        double target[2][2] = {{8, 1e-310}, {16, 16}};
        CoreCnvl::vmix1(with.controlled, with.panned, with.mix, 2, {target[0], target[1]}, {left, right, 3});
        EXPECT_DOUBLE_EQ(target[0][0], with.left);
        EXPECT_DOUBLE_EQ(target[1][0], with.right);
        // The second target sample starts subnormal on the left. It may end as zero or as a normal
        // number, but not as a subnormal one.
        EXPECT_FALSE(std::abs(target[0][1]) > 0 && std::abs(target[0][1]) < 1e-300);
    }
}

TEST(DenormalGuard, setsTheThreadsRoundingModeAndRestoresIt)
{
    // `volatile` makes the processor calculate these at run time, in the mode that is set then,
    // instead of the compiler in advance.
    volatile double smallest = std::numeric_limits<double>::min(), subnormal = 1e-310, number = 1.9;
    const unsigned before = _mm_getcsr();
    {
        CoreDnrm outer(CoreDnrm::nearest);
        EXPECT_EQ(std::lrint(number), 2);
        {
            CoreDnrm inner(CoreDnrm::towardZero);
            // The lowest six bits of MXCSR are exception flags that calculations set and that stay
            // set, so they are masked out here and in the comparison at the end.
            EXPECT_EQ(_mm_getcsr() & ~0x3Fu, 0xFFC0u);
            // Half the smallest normal number would be subnormal, so this shows that results are
            // flushed. The next product would be about 1e-10, a normal number, and is zero only if
            // subnormal operands count as zero.
            EXPECT_EQ(smallest * 0.5, 0.0);
            EXPECT_EQ(subnormal * 1e300, 0.0);
            EXPECT_EQ(std::lrint(number), 1);
            // Tells rounding toward zero from rounding down, which would give -2.
            EXPECT_EQ(std::lrint(-number), -1);
        }
        // The end of `inner` brings back the mode of `outer`, not the thread's original one.
        EXPECT_EQ(std::lrint(number), 2);
    }
    EXPECT_EQ(_mm_getcsr(), before & ~0x3Fu);
    EXPECT_GT(smallest * 0.5, 0.0);
}

TEST(GpuBridge, isNotUsedIfItsLibraryIsMissingOrIncomplete)
{
    const TemporaryFolder folder;
    const auto expectNone = [&] {
        CoreCubr bridge(folder / "");
        EXPECT_FALSE(bridge.start());
        EXPECT_FALSE(bridge.initd(0));
        EXPECT_FALSE(bridge->devcs);
    };
    // The folder is still empty, so there is no library to load.
    expectNone();

    Dl_info other = {};    // a library without the bridge's functions
    // Finds the file that contains asmbridge_test. Linked under the bridge's file name, it is a
    // real library that can be opened but lacks the functions looked for. The link needs an
    // absolute path, as a relative one would be resolved from the temporary folder.
    ASSERT_TRUE(dladdr(reinterpret_cast<void*>(asmbridge_test), &other));
    std::filesystem::create_symlink(std::filesystem::absolute(other.dli_fname), folder / "VoCuBr03.so");
    expectNone();
}

}
