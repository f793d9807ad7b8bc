#include "EngineRig.h"

#include <gtest/gtest.h>

#include <thread>

TEST(Rebuild, aMultiChainProgramCreatesItsChains)
{
    const GainsWithMultiChain data;
    Engine engine(data, 2, data.keys);
    engine.select(1, 1);
    EXPECT_NEAR(engine.play(), 0.2, 1e-4);
    engine.select(1, data.multiChain);
    engine.setbv(Property::rebuild);
    ASSERT_EQ(engine.getbh(Property::chainCount), 4);
    const CoreAnsx libraries[] = {"rom.xml", "rom2.xml", "rom3.xml", "rom.xml"};
    for (short chain = 0; chain < 4; ++chain) {
        EXPECT_EQ(engine.getbh(Property::chainNumber, nullptr, chain), chain + 1);
        EXPECT_EQ(engine.getbs(Property::libraryName, nullptr, chain).LowerCase(), libraries[chain]);
    }
    for (short chain = 0; chain < 3; ++chain)
        engine.select(chain, chain + 1);
    EXPECT_NEAR(engine.play(), 2.4, 1e-3);

    // The program has three chains of its own. A restored session must create these chains again.
    const CoreAnsx state = engine.getck(false, false);
    Engine other(data, 1, data.keys);
    other.setck(state);
    EXPECT_EQ(other.slots(), (std::vector{1, 2, 3, data.multiChain}));
    EXPECT_NEAR(other.play(), 2.4, 1e-3);
    // Slot 0 must still contain the program that plays if another one fails to load.
    EXPECT_EQ(other.getbs(Property::slotName, At(0), 0), "Gain 1");

    // When another program replaces the multi-chain program, its chains must be removed.
    engine.select(3, 2);
    engine.setbv(Property::rebuild);
    EXPECT_EQ(engine.slots(), std::vector{2});
    EXPECT_NEAR(engine.play(), 0.3, 1e-4);
}

TEST(Rebuild, keepsTheStateOfAllChainsOfAMultiChainProgram)
{
    const GainsWithMultiChain data;
    Engine engine(data, 1, data.keys);
    engine.select(0, data.multiChain);
    engine.setbv(Property::rebuild);
    for (short chain = 0; chain < 3; ++chain)
        engine.select(chain, 3 - chain);
    engine.setbv(Property::keepStateForRebuild);
    engine.setbv(Property::rebuild);
    EXPECT_EQ(engine.slots(), (std::vector{3, 2, 1, data.multiChain}));
}

TEST(RebuildThreads, otherChainsTakeOverWithoutAClick)
{
    const Gains data;
    Engine engine(data, 2);
    engine.select(0, 1);
    engine.select(1, 2);
    ASSERT_NEAR(engine.play(), 0.6, 1e-4);
    engine.steepest = 0;
    std::atomic<bool> over = false;
    {
        const std::jthread player([&] {
            while (!over)
                engine.play(1);
        });
        engine.setbv(Property::rebuild);
        over = true;
    }
    EXPECT_NEAR(engine.play(), 0.3, 1e-4);
    EXPECT_LT(engine.steepest, 0.001);
}

TEST(RebuildThreads, soundControlsAndSavesGoOnDuringARebuild)
{
    const GainsWithMultiChain data;
    Engine engine(data, 1, data.keys);
    engine.select(0, data.multiChain);
    std::atomic<bool> over = false;
    const auto keep = [&](auto work) {
        return std::jthread([&over, work] {
            while (!over)
                work();
        });
    };
    {
        const std::jthread threads[] = {
            keep([&] { engine.play(1); }),
            keep([&] {
                const CoreDdsp::Context control{.index = 0};
                engine.setbd(Property::position, 0.3, &control);
                engine.getbl(Property::latency);
            }),
            keep([&] { engine.getck(false, false); }),
            keep([&] { engine.getbb(Property::placeChains); }),
        };
        for (int times = 0; times < 10; ++times)
            engine.setbv(Property::rebuild);
        over = true;
    }
    EXPECT_EQ(engine.getbh(Property::chainCount), 4);
}
