/*
 * Plays noise or single impulses through a ConvolverRig and compares the output with what
 * convolution() gives for the same input and response. A test builds a rig for an algorithm
 * number, lets plan_() prepare it, plays the input in calls of a chosen length, and then reads the
 * rig's output. Where a response changes midway or several sections sound together, the expected
 * output is a sum of separate convolutions, which is valid because convolution is linear. Sections
 * of a group also share one sum, which has to be handed from rig to rig before any of them plays.
 */
#include "ConvolverRig.h"
#include "CoreCubr.h"
#include "CoreVcsy.h"

#include <gtest/gtest.h>

namespace {

constexpr double exact = 1e-14;    // tolerance, as a share of the loudest sample

TEST(Algorithms, convolveLikeTheTextbook)
{
    struct Case {
        int algorithm, length, piece;
    };
    // Most piece lengths don't divide the 20000 samples, so the last call is shorter: 777 leaves
    // 575 frames, 1024 leaves 544, and 7 leaves a single one. The response lengths include the
    // extremes of one sample and 8192, the rig's full padded length.
    constexpr Case cases[] = {{0, 200, 1024},  {1, 200, 777},    {2, 200, 777},    {2, 199, 1024},
                              {3, 200, 1},     {3, 480, 7},      {3, 480, 48},     {3, 480, 300},
                              {3, 480, 1024},  {4, 200, 777},    {5, 200, 1024},   {9, 6000, 1024},
                              {9, 8192, 1024}, {10, 6000, 1024}, {10, 6000, 4096}, {11, 6000, 1024},
                              {11, 1, 1024},   {18, 6000, 1024}, {20, 6000, 1024}};
    for (const Case& with : cases) {
        SCOPED_TRACE(testing::Message() << "algorithm " << with.algorithm << ", piece " << with.piece);
        ConvolverRig rig(with.algorithm, with.length);
        ASSERT_TRUE(rig.cnvl.plan_());
        rig.play(with.piece);
        for (int side : {0, 1})
            EXPECT_LT(deviation(rig.output[side], convolution(rig.input[side], rig.response[side])), exact);
    }
}

TEST(Algorithms, giveTheSameSamplesInAllBuilds)
{
    // The rig makes its noise and responses from fixed seeds, so the output can be compared with
    // stored numbers.
    ConvolverRig rig(10, 6000);
    ASSERT_TRUE(rig.cnvl.plan_());
    rig.play(ConvolverRig::block);
    const Samples& y = rig.output[0];
    constexpr double digits = 1e-12;    // tolerance: the expected values are rounded
    // Sample 0 is only the product of the first input and response samples. Sample 5999 is the
    // first that all 6000 response samples contribute to, and 19999 ends the last call, which has
    // just 544 frames.
    EXPECT_NEAR(y[0], -0.026201442671, digits);
    EXPECT_NEAR(y[5999], -15.275008336074, digits);
    EXPECT_NEAR(y[19999], -5.872155973156, digits);
}

// A new response must only apply to sound that arrives after the change.
TEST(Algorithms, applyANewResponseToNewSoundOnly)
{
    struct Case {
        int algorithm, piece;
        long change;
    };
    constexpr int block = ConvolverRig::block;
    for (const auto [algorithm, piece, change] :
         {Case{0, block, 4 * block},
          {3, block, 4 * block},
          {3, 5, 4 * block + 3},    // the response changes in the middle of a block
          {9, block, 4 * block},
          {10, block, 4 * block},
          {11, block, 4 * block}}) {
        ConvolverRig rig(algorithm, 1500);
        ASSERT_TRUE(rig.cnvl.plan_());
        // Splits the input at the change: `before` keeps the samples up to it and `after` the
        // rest, with zeros elsewhere. The old response must go on ringing for up to 1499 samples
        // after the change, so the two results overlap and are added.
        Samples before = rig.input[0], after = rig.input[0];
        std::fill(before.begin() + change, before.end(), 0.0);
        std::fill_n(after.begin(), change, 0.0);
        // This has to come before setResponse(), which overwrites rig.response[0].
        Samples expected = convolution(before, rig.response[0]);

        // With a piece of 5 and the change at 4099, the last call before the change starts at 4095
        // and has only 4 frames.
        rig.play(0, change, piece);
        rig.setResponse(0, reverb(9, 1500));
        rig.play(change, 20000, piece);

        const Samples rest = convolution(after, rig.response[0]);
        std::transform(expected.begin(), expected.end(), rest.begin(), expected.begin(), std::plus());
        EXPECT_LT(deviation(rig.output[0], expected), exact) << algorithm;
    }
}

// Algorithms save time when a response is partly silent, or equal on both channels. The sound must not
// differ.
TEST(Algorithms, convolveWithResponsesThatAreAlikeOrPartlySilent)
{
    constexpr int length = 480, part = 5000;
    const Samples full = reverb(9, length), silent(length);
    // `late` is silent in its first 100 and last 150 samples, so only samples 100 to 329 of the
    // 480 sound.
    Samples late = full;
    std::fill_n(late.begin(), 100, 0.0);
    std::fill_n(late.end() - 150, 150, 0.0);
    // Each pair is the left and right response for 5000 samples of input; the four pairs use up
    // all 20000.
    const Samples played[][2] = {{late, late}, {late, full}, {silent, late}, {full, full}};

    for (int piece : {5, 48, 1000}) {
        ConvolverRig rig(3, length);
        ASSERT_TRUE(rig.cnvl.plan_());
        Samples expected[2] = {Samples(20000), Samples(20000)};
        for (int from = 0; const auto& responses : played) {
            for (int side : {0, 1}) {
                rig.setResponse(side, responses[side]);
                // Only this part's input is heard through this pair, but its convolution rings on
                // into the next part. `expected` therefore adds up whole convolutions instead of
                // joining pieces of them.
                Samples heard(20000);
                std::copy_n(rig.input[side].begin() + from, part, heard.begin() + from);
                const Samples sound = convolution(heard, responses[side]);
                std::ranges::transform(expected[side], sound, expected[side].begin(), std::plus());
            }
            rig.play(from, from + part, piece);
            from += part;
        }
        for (int side : {0, 1})
            EXPECT_LT(deviation(rig.output[side], expected[side]), exact) << piece;
    }
}

TEST(Algorithms, clearForgetsTheSoundAndOnRequestTheResponse)
{
    for (int algorithm : {0, 2, 9, 10, 11, 17}) {
        ConvolverRig rig(algorithm, 1500);
        ASSERT_TRUE(rig.cnvl.plan_());
        rig.play(0, 4096, ConvolverRig::block);
        const Samples first = rig.output[0];
        // Without this, the end of the first run would still ring into the second, which starts
        // again at sample 0.
        rig.cnvl.clear(false);
        rig.play(0, 4096, ConvolverRig::block);
        EXPECT_LT(deviation(rig.output[0], first), exact) << algorithm;

        if (rig.cnvl.getbe()) {
            rig.cnvl.clear(true);
            rig.play(0, 4096, ConvolverRig::block);
            // The comparison can cover all 20000 samples because those after 4096 were never
            // played and are still zero.
            EXPECT_EQ(rig.output[0], Samples(20000)) << algorithm;
        }
    }
}

TEST(Algorithms, theGainOnlyAlgorithmPlaysOneTapWithItsDelay)
{
    // Taps 0, 5 and 199 lie within the 200 samples of the response. For 200 and -1, oneTap stays
    // zero, so silence is expected.
    for (int tap : {0, 5, 199, 200, -1}) {
        ConvolverRig rig(17, 200);
        ASSERT_TRUE(rig.cnvl.plan_());
        rig.cnvl.setff(tap);
        rig.play(777);

        Samples oneTap(201);
        if (tap >= 0 && tap < 200)
            oneTap[tap] = rig.response[0][tap];
        // Needs no tolerance: each output sample is a single product, so no rounding errors add
        // up.
        EXPECT_EQ(rig.output[0], convolution(rig.input[0], oneTap)) << tap;
    }
}

TEST(Algorithms, theGainOnlyAlgorithmClearsSubnormalInput)
{
    ConvolverRig rig(17, 200);
    ASSERT_TRUE(rig.cnvl.plan_());
    // The smallest normal double is about 2.2e-308, so 1e-310 is subnormal. The checks read the
    // input arrays, because cnvlc() clears such samples in place.
    double left[] = {1e-310, 0.5}, right[] = {0.5, -1e-310}, out[2][2];
    rig.cnvl.cnvlc({.in = {left, right},
                    .out = {out[0], out[1]},
                    .response = rig.elements,
                    .frames = 2,
                    .meters = rig.meters()});
    EXPECT_EQ(left[0], 0.0);
    EXPECT_EQ(left[1], 0.5);
    EXPECT_EQ(right[1], 0.0);
}

// Algorithms convolve a section's response with the responses that other sections have written to sync slots.
TEST(Algorithms, convolveTheResponseWithSyncSlots)
{
    for (bool offsetsCount : {true, false}) {
        auto pool = std::make_shared<CorePool>();
        CoreVcsy slots(pool, SyncRange::iCslots);
        slots.setso(offsetsCount);
        Samples impulse(1024);
        // Convolving impulses adds their positions: 300 in the slot and 10 in the response give
        // 310. If offsets count, the slot's offset of 300 is taken off again, which leaves 10.
        impulse[300] = 1.0;
        slots.put__(0, -1, impulse.data(), impulse.data(), 1024, 300, 1.0, false);

        ConvolverRig rig(11, 1024, nullptr, &slots, {0, 1});    // slot 1 is empty
        ASSERT_TRUE(rig.cnvl.plan_());
        Samples late(1024);
        late[10] = 1.0;
        rig.setResponse(0, late);
        std::ranges::fill(rig.input[0], 0.0);
        rig.input[0][0] = 1.0;
        rig.play(ConvolverRig::block);

        Samples expected(20000);
        expected[offsetsCount ? 10 : 310] = 1.0;
        EXPECT_LT(deviation(rig.output[0], expected), exact);
    }
}

// A damaged or hostile file can name any sync range, and the offsets of the slots can add up to more than the
// algorithm has room for.
TEST(Algorithms, surviveSyncRangesOfAnySize)
{
    auto pool = std::make_shared<CorePool>();
    CoreVcsy slots(pool, SyncRange::iCslots);
    Samples loud(500, 1.0);
    for (short slot = 0; slot < SyncRange::iCslots; ++slot)
        slots.put__(slot, -1, loud.data(), loud.data(), 500, 1L << 40, 1.0, false);
    // Covers a reversed range, a negative start, an empty range and the largest short. No output
    // is compared; plan_() has to succeed and playing has to return.
    constexpr short ranges[][2] = {{5, 3}, {0, 32767}, {-7, 4}, {31, 31}, {32, 40}};
    for (auto [begin, end] : ranges) {
        ConvolverRig rig(11, 500, nullptr, &slots, {begin, end});
        ASSERT_TRUE(rig.cnvl.plan_());
        rig.play(0, 4096, ConvolverRig::block);
    }
}

// Plays three sections of a group. Expects that they add up their spectra, and that only the last section
// plays the sum.
void expectOneVoice(int algorithm, CoreCubr* bridge, double precision)
{
    // The three rigs have the same input but get different responses on the left, so a section
    // that is lost or counted twice shows in the sum.
    ConvolverRig rigs[] = {ConvolverRig(algorithm, 3000, bridge), ConvolverRig(algorithm, 3000, bridge),
                           ConvolverRig(algorithm, 3000, bridge)};
    constexpr GroupRole roles[] = {GroupRole::first, GroupRole::middle, GroupRole::last};
    constexpr int piece = 4 * ConvolverRig::block;
    Samples expected(20000);
    CoreSptr<void> groupSum;
    for (int i = 0; i < 3; ++i) {
        ConvolverRig& rig = rigs[i];
        rig.setResponse(0, reverb(20 + i, 3000));
        // The order matters: getci() is asked after plan_(), set_c() passes on the sum of the
        // section before (null for the first), and grplc() is read after planc() for the next
        // section.
        ASSERT_TRUE(rig.cnvl.plan_());
        long key = 0;
        int longestCall = 0;
        ASSERT_TRUE(rig.cnvl.getci(key, longestCall));
        // Multiplying before dividing keeps the ratio: piece / longestCall alone would be 0 if
        // longestCall were above 4096.
        rig.cnvl.set_c(groupSum, roles[i], key * piece / longestCall);
        ASSERT_TRUE(rig.cnvl.planc());
        groupSum = rig.cnvl.grplc();
        const Samples alone = convolution(rig.input[0], rig.response[0]);
        std::transform(expected.begin(), expected.end(), alone.begin(), expected.begin(), std::plus());
    }
    // Every section plays a piece before any plays the next, in the order first, middle, last, so
    // that the last finds the spectra of the others.
    for (long at = 0; at < 20000; at += piece)
        for (ConvolverRig& rig : rigs)
            rig.play(at, std::min(at + piece, 20000L), piece);

    EXPECT_EQ(rigs[0].output[0], Samples(20000)) << algorithm;
    EXPECT_EQ(rigs[1].output[0], Samples(20000)) << algorithm;
    EXPECT_LT(deviation(rigs[2].output[0], expected), precision) << algorithm;
}

TEST(Algorithms, onlyTheLastOfAGroupPlaysTheSum)
{
    expectOneVoice(11, nullptr, exact);
}

// The GPU bridge calculates in single precision.
TEST(GpuAlgorithms, convolveLikeTheTextbook)
{
    constexpr double single = 1e-6;
    CoreCubr bridge;
    ASSERT_TRUE(bridge.start());
    for (int algorithm : {12, 13, 14, 15}) {
        ConvolverRig rig(algorithm, 6000, &bridge);
        EXPECT_TRUE(rig.cnvl.getpt()) << algorithm;
        ASSERT_TRUE(rig.cnvl.plan_());
        // This sound is dropped by clear(false), so the full run below has to match the reference
        // as if nothing had been played.
        rig.play(0, 8192, 2048);
        rig.cnvl.clear(false);
        rig.play(2048);
        for (int side : {0, 1})
            EXPECT_LT(deviation(rig.output[side], convolution(rig.input[side], rig.response[side])), single)
                << algorithm;
    }
    expectOneVoice(14, &bridge, single);
    expectOneVoice(15, &bridge, single);
}

}
