#include "EngineRig.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

// With a plug-in in slot 4: a setup of three chains.
struct GainsWithPlugin : Gains {
    GainsWithPlugin()
    {
        std::filesystem::create_directory(folder / "Plugins");
        replaceFile(folder / "Plugins/Trio.xml", setup("<SETUPS>3</SETUPS>").str());
        for (const char* library : {"rom2.xml", "rom3.xml"})
            std::filesystem::copy_file(folder / "rom.xml", folder / library);
        program("unused", "", "<FILENAME>Trio.vlp</FILENAME>");
    }
    static constexpr int plugin = 4;
    static constexpr const char* keys = "<VELTAPLUGINSUBPATH>Plugins/</VELTAPLUGINSUBPATH>";
};

constexpr int rebuild = 352, preload = 351;

}

TEST(Rebuild, aPluginBringsItsChains)
{
    const GainsWithPlugin data;
    Engine engine(data, 2, data.keys);
    engine.select(1, 1);
    EXPECT_NEAR(engine.play(), 0.2, 1e-4);
    engine.select(1, data.plugin);
    engine.setbv(rebuild);
    ASSERT_EQ(engine.getbh(306), 4);
    const CoreAnsx libraries[] = {"rom.xml", "rom2.xml", "rom3.xml", "rom.xml"};
    for (short chain = 0; chain < 4; ++chain) {
        EXPECT_EQ(engine.getbh(278, nullptr, chain), chain + 1);
        EXPECT_EQ(engine.getbs(18, nullptr, chain).LowerCase(), libraries[chain]);
    }
    for (short chain = 0; chain < 3; ++chain)
        engine.select(chain, chain + 1);
    EXPECT_NEAR(engine.play(), 2.4, 1e-3);

    // A session
    const CoreAnsx state = engine.getck(false, false);
    Engine other(data, 1, data.keys);
    other.setck(state);
    EXPECT_EQ(other.slots(), (std::vector{1, 2, 3, data.plugin}));
    EXPECT_NEAR(other.play(), 2.4, 1e-3);

    // Another program ends it.
    engine.select(3, 2);
    engine.setbv(rebuild);
    EXPECT_EQ(engine.slots(), std::vector{2});
    EXPECT_NEAR(engine.play(), 0.3, 1e-4);
}

TEST(Rebuild, theStateOfAllChainsGoesAlongWithThePlugin)
{
    const GainsWithPlugin data;
    Engine engine(data, 1, data.keys);
    engine.select(0, data.plugin);
    engine.setbv(rebuild);
    for (short chain = 0; chain < 3; ++chain)
        engine.select(chain, 3 - chain);
    engine.setbv(preload);
    engine.setbv(rebuild);
    EXPECT_EQ(engine.slots(), (std::vector{3, 2, 1, data.plugin}));
}

TEST(RebuildThreads, theMusicPlaysOn)
{
    const GainsWithPlugin data;
    Engine engine(data, 1, data.keys);
    engine.select(0, data.plugin);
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
                engine.setbd(156, 0.3, &control);
                engine.getbl(49);
            }),
            keep([&] { engine.getck(false, false); }),
            keep([&] { engine.getbb(442); }),
        };
        for (int times = 0; times < 10; ++times)
            engine.setbv(rebuild);
        over = true;
    }
    EXPECT_EQ(engine.getbh(306), 4);
}
