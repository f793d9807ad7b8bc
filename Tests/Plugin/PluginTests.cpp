#include "CopyBundle.h"
#include "Files.h"
#include "HostedEffect.h"
#include "Properties.h"
#include "Soon.h"
#include "TemporaryFolder.h"
#include "VirtualScreen.h"

#include <gmock/gmock.h>

#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <random>

namespace {

namespace fs = std::filesystem;
using Sound = std::vector<std::vector<float>>;

const PluginBundle& bundle()
{
    static const PluginBundle bundle{BUNDLE};
    return bundle;
}

Sound impulse(int frames)
{
    Sound sound(2, std::vector<float>(frames));
    sound[0][0] = sound[1][0] = 0.5f;
    return sound;
}

int sounding(const Sound& sound)    // returns the number of samples that aren't silent
{
    return static_cast<int>(
        std::count_if(sound[0].begin(), sound[0].end(), [](float x) { return std::abs(x) > 1e-6; }));
}

bool playsProgram(HostedEffect& host)
{
    return soon([&] {
        Sound sound = impulse(65536);
        host.play(sound);
        return sounding(sound) > 100;
    });
}

}

TEST(Plugin, reportsItsNameAndAbilitiesToHosts)
{
    EXPECT_EQ(
        bundle().create([](AEffect*, int32_t, int32_t, intptr_t, void*, float) -> intptr_t { return 0; }),
        nullptr)
        << "a host without a version";

    HostedEffect host(bundle(), 48000, 256);
    const AEffect& effect = host.effect();
    EXPECT_EQ(effect.flags & 0xfff,
              AEffect::hasEditor | AEffect::canMono | AEffect::canReplace | AEffect::chunks);
    EXPECT_TRUE(effect.flags & AEffect::canReplaceDoubles);
    EXPECT_EQ(effect.outputs, 2);
    EXPECT_EQ(effect.uniqueId, 0x6f303130);    // "o010"
    EXPECT_GT(effect.initialDelay, 0);
    EXPECT_EQ(host.text(EffectCall::effectName), "Vorlan3");
    EXPECT_EQ(host.text(EffectCall::vendorName), "Tolvane Audio");
    EXPECT_EQ(host.text(EffectCall::programNameIndexed, 0), "UVelta");
    EXPECT_GE(host.programCalled("Room"), 1);
    EXPECT_EQ(host.call(EffectCall::category), 1);

    char question[] = "receiveVstMidiEvent", other[] = "sendVstEvents";
    EXPECT_EQ(host.call(EffectCall::canDo, 0, 0, question), 1);
    EXPECT_EQ(host.call(EffectCall::canDo, 0, 0, other), -1);
}

TEST(PluginThreads, playsWithoutAnEditorAndKeepsItsStateInASession)
{
    std::string session;
    {
        HostedEffect host(bundle(), 48000, 256);
        host.switchOn(true);
        EXPECT_TRUE(soon([&] {
            Sound sound = impulse(4096);
            host.play(sound);
            return sounding(sound) > 0;
        })) << "the dry sound passes until it has booted";

        host.call(EffectCall::setProgram, 0, host.programCalled("Room"));
        ASSERT_TRUE(playsProgram(host));
        host.effect().setParameter(&host.effect(), 0, 0.123456789f);
        session = host.state();
        EXPECT_GT(session.size(), 100u);
    }
    HostedEffect host(bundle(), 48000, 256);
    host.switchOn(true);
    host.restore(session);
    EXPECT_TRUE(playsProgram(host));
    AEffect& effect = host.effect();
    EXPECT_NEAR(effect.getParameter(&effect, 0), 0.123456789f, 1e-6);
    effect.setParameter(&effect, 0, 0.1234563f);
    EXPECT_NE(effect.getParameter(&effect, 0), 0.1234563f) << "six digits of the same value";
}

// The order of a folder's files depends on their names, so try several.
TEST(Plugin, isFoundBesideTheGpuBridge)
{
    const TemporaryFolder folder;
    const std::string bridge = "VoCuBr03.so";
    for (const std::string name : {"Vorlan3", "Other", "a", "b", "c", "d", "e", "f"}) {
        const fs::path code = folder.path / name / "Contents/x86_64-linux";
        fs::create_directories(code);
        for (const auto& file : fs::directory_iterator(fs::path(BUNDLE) / "Contents/x86_64-linux"))
            if (file.path().filename() != bridge)
                fs::create_symlink(file, code / file.path().filename());
        fs::rename(code / "Vorlan3.so", code / (name + ".so"));
        std::ofstream(code / bridge) << "no plug-in";
        EXPECT_NO_THROW(PluginBundle(folder.path / name)) << name;
    }
}

TEST(PluginThreads, aBrokenSetupKeepsTheSessionAndThePanelSaysWhatIsWrong)
{
    const TemporaryFolder folder;
    const fs::path copy = folder.path / "Other.vst";
    copyBundle(BUNDLE, copy);
    {
        const PluginBundle other(copy);
        HostedEffect host(other, 44100, 512);
        EXPECT_GE(host.programCalled("Room"), 1) << "a copied bundle has its data along";
    }
    std::ofstream(folder.path / "Other.xml") << "<MASTER><DATAPATH>";
    const PluginBundle other(copy);
    HostedEffect host(other, 44100, 512);
    host.restore("the state of a session");
    EXPECT_EQ(host.state(), "the state of a session");
    Sound sound = impulse(512);
    host.play(sound);
    EXPECT_EQ(sound[0][0], 0.5f);

    // The error message takes several rows of the panel, unlike the title of a page.
    VirtualScreen screen;
    ASSERT_TRUE(screen.works());
    host.call(EffectCall::editorOpen, 0, 0, screen.hostWindow());
    const auto stands = [&](int row) {    // returns whether a coloured bar covers the row
        constexpr int below = 150, left = 200, right = 400;
        int coloured = 0;
        for (int x = left; x < right; ++x)
            coloured += screen.pixel(x, row) != screen.pixel(x, below);
        return coloured > (right - left) / 2;
    };
    EXPECT_TRUE(soon([&] { return stands(54) && stands(66); }));
    host.call(EffectCall::editorClose);
}

// Hosts announce one block size, and send other blocks. Some announce another size during an export.
TEST(Plugin, withoutLatencyAnExportIsTheSameToTheLastBitWhateverTheBlocks)
{
    const TemporaryFolder folder;
    const fs::path copy = folder.path / "Other.vst", setup = copy / "Contents/Resources/Vorlan3.xml";
    copyBundle(BUNDLE, copy);
    std::string keys = readFile(setup.string()).value();
    std::ofstream(setup) << keys.insert(keys.find("</MASTER>"), "<ZEROLATENCY>1</ZEROLATENCY>");
    const PluginBundle other(copy);

    std::mt19937 random;
    const auto anyLength = [&] {    // up to 2047 samples; short and long blocks are equally frequent
        const int least = 1 << random() % 11;
        return least + static_cast<int>(random() % least);
    };
    const auto exportFrom = [&](HostedEffect& host) {
        host.switchOn(true);
        std::mt19937 noise;
        std::uniform_real_distribution loudness(-0.3f, 0.3f);
        std::vector<float> heard;
        for (int part = 0; part < 3; ++part) {
            host.setBlockSize(anyLength());
            host.call(EffectCall::setBlockSize, 0, anyLength());
            Sound sound(2, std::vector<float>(4000));
            for (auto& channel : sound)
                std::ranges::generate(channel, [&] { return loudness(noise); });
            host.play(sound);
            for (const auto& channel : sound)
                heard.insert(heard.end(), channel.begin(), channel.end());
        }
        host.switchOn(false);
        return heard;
    };
    std::vector<float> first;
    for (int instance = 0; instance < 10; ++instance) {
        HostedEffect host(other, 48000, anyLength());
        host.processLevel = 4;
        host.call(EffectCall::setProgram, 0, host.programCalled("Plate"));
        for (int number = 0; number < 6; ++number) {
            const std::vector<float> heard = exportFrom(host);
            if (first.empty())
                first = heard;
            EXPECT_TRUE(heard == first) << "export " << number << " of instance " << instance;
        }
    }
}

// Qtractor scans plug-ins like this.
TEST(Plugin, aHostMayEndWithAnInstanceThatItNeverOpened)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto scan = [] {
        bundle().create([](AEffect*, int32_t call, int32_t, intptr_t, void*, float) -> intptr_t {
            return call == HostCall::version ? 2 : 0;
        });
        std::exit(0);
    };
    for (int i = 0; i < 8; ++i)
        EXPECT_EXIT(scan(), testing::ExitedWithCode(0), "");
}

TEST(PluginThreads, theCFunctionsDriveAnEngineWithoutAWindow)
{
    const EngineCalls& engine = bundle().calls;
    void* handle = nullptr;
    bool untouched = true;
    engine.getbb(handle, &untouched, Property::booting, -1, -1);    // there is no engine yet
    engine.setbi(handle, 64, Property::blockSizeOfEditorSide, -1, -1);
    engine.delte(handle);
    EXPECT_TRUE(untouched);
    engine.newv4(&handle, "0", "0", 48000, nullptr, nullptr);
    engine.setbi(handle, 64, Property::blockSizeOfEditorSide, -1, -1);
    bool answer = false;
    engine.getbb(handle, &answer, Property::openEditorSide, -1, -1);
    EXPECT_TRUE(answer);
    engine.getbb(handle, &answer, Property::openEditorSide, -1, -1);
    EXPECT_FALSE(answer);

    std::vector<double> left(64, 0.25), right(64, 0.25);
    double* rows[] = {left.data(), right.data(), left.data(), right.data()};
    engine.prcss(handle, rows, rows, 64);

    char name[4096] = "";
    engine.getbs(handle, nullptr, Property::presetName, 1, -1);
    engine.getbs(handle, name, Property::presetName, 1, -1);
    EXPECT_STRNE(name, "");
    engine.getbb(handle, &answer, Property::closeEditorSide, -1, -1);
    EXPECT_TRUE(answer);
    engine.getbb(handle, &answer, Property::closeEditorSide, -1, -1);
    EXPECT_FALSE(answer);
    engine.delte(handle);
}

namespace {

// Returns the reports to the host about the first parameter: "(" when the user grabs the control, "~" when
// its value changes, and ")" when the user lets go. Waits for the expected reports, and for others that may
// follow.
std::string gestures(HostedEffect& host, const std::string& expected)
{
    std::string heard;
    const auto listens = [&] {
        for (const auto& [call, parameter, value] : host.takeTold()) {
            const char sign = parameter != 0                ? '?'
                              : call == HostCall::beginEdit ? '('
                              : call == HostCall::endEdit   ? ')'
                                                            : '~';
            if (!heard.ends_with(sign))
                heard += sign;
        }
        return heard == expected;
    };
    soon(listens);
    EXPECT_TRUE(worksOn(host));
    listens();
    return heard;
}

}

TEST(PluginThreads, hostsAreToldOnlyOfTheUsersChangesWithTheirBeginAndEnd)
{
    const struct {
        const char* host;
        const char* gesture;
    } cases[] = {{"Small host", "(~)"}, {"Ardour", "~"}};    // old releases crash on beginEdit or endEdit
    for (const auto& [name, gesture] : cases) {
        SCOPED_TRACE(name);
        VirtualScreen screen;
        ASSERT_TRUE(screen.works());
        HostedEffect host(bundle(), 48000, 256, name);
        host.switchOn(true);
        host.call(EffectCall::setProgram, 0, host.programCalled("Plate"));
        ASSERT_TRUE(playsProgram(host) && worksOn(host));
        host.takeTold();

        constexpr int knobX = 540, knobY = 90, besideX = 720, besideY = 20;
        constexpr int wheelUp = 4, wheelLeft = 6;
        host.call(EffectCall::editorOpen, 0, 0, screen.hostWindow());
        ASSERT_TRUE(soon([&] { return screen.pixel(besideX, besideY) != 0; }));
        screen.click(besideX, besideY, wheelUp);
        screen.click(knobX, knobY, wheelLeft);
        EXPECT_EQ(gestures(host, ""), "") << "nobody has moved anything";

        screen.point(knobX, knobY);
        screen.press();
        for (int way = 10; way <= 50; way += 10)
            screen.point(knobX, knobY - way);
        screen.release();
        EXPECT_EQ(gestures(host, gesture), gesture);

        for (int notch = 0; notch < 3; ++notch)
            screen.click(knobX, knobY, wheelUp);
        EXPECT_EQ(gestures(host, gesture), gesture);
        host.call(EffectCall::editorClose);
    }
}

TEST(PluginThreads, theMenuTicksTheProgramThatTheHostHasChosenAndClosesWithEscape)
{
    VirtualScreen screen;
    ASSERT_TRUE(screen.works());
    screen.focusHost();
    HostedEffect host(bundle(), 48000, 256);
    host.switchOn(true);
    host.call(EffectCall::editorOpen, 0, 0, screen.hostWindow());

    // Opens the sub-menu with the program that plays. Returns its row that has a tick, or -1.
    constexpr int nameX = 140, nameY = 95, escape = 9, space = 65;
    const auto tickedRow = [&] {
        constexpr int tickLeft = 284, tickRight = 298, rows = 2, firstRow = 102, rowHeight = 18;
        constexpr uint32_t amber = 0xF4A340;
        const auto hasTick = [&](int row) {
            for (int x = tickLeft; x < tickRight; ++x)
                if (screen.pixel(x, firstRow + row * rowHeight) == amber)
                    return true;
            return false;
        };
        screen.point(nameX + 30, nameY + 10);
        for (int looks = 0; looks < 20; ++looks)
            for (int row = 0; row < rows; ++row)
                if (hasTick(row))
                    return row;
        return -1;
    };
    for (const auto& [program, row] : {std::pair("Plate", 1), std::pair("Room", 0)}) {
        host.call(EffectCall::setProgram, 0, host.programCalled(program));
        EXPECT_TRUE(soon([&] {
            screen.click(nameX, nameY);
            const bool isTicked = !screen.keyboardIsFree() && tickedRow() == row;
            screen.key(escape);
            return isTicked;
        })) << program;
        ASSERT_TRUE(soon([&] { return screen.keyboardIsFree(); }));
        screen.keysOfHost();
        screen.key(space);
        EXPECT_THAT(screen.keysOfHost(), testing::ElementsAre(space, -space));
    }
    host.call(EffectCall::editorClose);
}
