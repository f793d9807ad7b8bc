/*
 * Checks the neural part from sound to controls. An executor listens to blocks of audio, loads a
 * model's signed code from an archive and returns the predicted controls as XML text. Sound must
 * come before loadm, as a model is refused until something active was heard, and prdct has text
 * only while a model is loaded. Further tests cover the feature images that models see, which must
 * be the same in training and in the engine, and the conversion of controls to another device's
 * scales.
 */
#include "CoreButl.h"
#include "CoreDlex.h"
#include "CoreDlts.h"
#include "CoreWavs.h"
#include "Files.h"
#include "ReferenceSound.h"
#include "TemporaryFolder.h"

#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <set>

namespace {

using testing::HasSubstr;
using testing::Not;

// The rows are untyped pointers, so `doubles` must match the samples behind them. play passes one
// vector of doubles as both channels.
struct Block {
    struct {
        std::array<const void*, 4> rows{};
        int channels = 2;
        bool doubles = true;
        long first = 0;
    } inputs;
    long frames = 0;
};

// An archive with one model, whose code returns its input.
struct Models {
    Models()
    {
        // /proc/self/exe is the running program on Linux. The model's library is looked up
        // relative to it, so the tests can start in any working directory.
        const auto program = std::filesystem::canonical("/proc/self/exe").parent_path();
        const std::string code = *readFile((program / "../lib/libEcho.so").string());
        CoreFsys archive(std::make_shared<CorePool>());
        const auto add = [&](const char* name, const std::string& content) {
            bool made = false;
            archive.setit(archive.crtit(made, name), content.data(), static_cast<long>(content.size()));
        };
        // The setup ties the other entries together by name: the template, its overrides, its
        // routing and the code. The program's names differ in case and ending, and the test loads
        // it as " Warm ".
        add("ROM.XML",
            "<DLSETUP><DLAQTIME>0.01</DLAQTIME><DLTIMEPX>2</DLTIMEPX><DLFREQPX>24</DLFREQPX>"
            "<DLCHINPX>1</DLCHINPX><DLDBMIN>-90</DLDBMIN><DLFFTSIZE>1000</DLFFTSIZE><DLBASE>code.bin</DLBASE>"
            "<DLTEMPLATE>T.XML</DLTEMPLATE><DLTEMPLATEOVERRIDE>O.XML</DLTEMPLATEOVERRIDE>"
            "<DLTEMPLATEROUTING>R.XML</DLTEMPLATEROUTING><SETUP><PROGRAM><FILENAME>Warm.xml</FILENAME>"
            "<ORIGINALFILENAME>warm.dat</ORIGINALFILENAME></PROGRAM></SETUP></DLSETUP>");
        // MIX10 comes first here on purpose for the order check in the first test, which wants
        // MIX1 before it.
        add("T.XML", "<PROGRAM><MIX10>0</MIX10><MIX2>0</MIX2><MIX1>0</MIX1></PROGRAM>");
        add("O.XML", "<PROGRAM><MIX2>0.25</MIX2></PROGRAM>");
        add("R.XML", "<PROGRAM><MIX5>MIX1</MIX5></PROGRAM>");
        add("codemacx64.bin", signer.sign(code));
        add("warm.dat", "model");
        EXPECT_TRUE(archive.savea(path, ArchiveChecksum::crc32, CoreXmlm::plain));
    }

    // Members are initialized in this order, before the constructor's body runs. The path needs
    // the folder, and the body needs the path and the signer.
    TemporaryFolder folder;
    const CoreAnsx path = folder / "models.v2k";
    const ModuleSigner signer = ModuleSigner::make_();
};

void play(CoreDlex& executor, double level, long frames)
{
    std::vector<double> sound(frames);
    for (long i = 0; i < frames; ++i)
        sound[i] = level * std::sin(0.5 * static_cast<double>(i));
    executor.prcss(Block{{.rows = {sound.data(), sound.data()}}, frames});
}

}

TEST(Neural, predictsControlsFromTheMostActiveStretch)
{
    const Models models;
    CoreDlex executor(models.path, -20, -1, std::make_shared<CoreDlmg>(models.signer.publicKey()));
    ASSERT_TRUE(executor.isvld());
    executor.setrt(48000);
    // A peak of 0.01 is -40 dB, below the executor's threshold of -20. The 0.5 further down is
    // about -6 dB and counts as active.
    play(executor, 0.01, 4800);
    EXPECT_FALSE(executor.loadm("warm")) << "nothing active was heard";
    EXPECT_EQ(executor.prdct(), "");

    play(executor, 0.5, 4800);
    EXPECT_FALSE(executor.loadm("cold"));
    EXPECT_TRUE(executor.loadm(" Warm "));
    const std::string text = executor.prdct().str();
    // The ">" belongs to the search, as "MIX1" alone would also be found in "MIX10".
    EXPECT_THAT(text, HasSubstr("MIX1>"));
    EXPECT_THAT(text, HasSubstr("MIX10>"));
    EXPECT_THAT(text, HasSubstr("MIX5>"));
    // The template has MIX2 at 0, so the 0.25 must come from the overrides.
    EXPECT_THAT(text, HasSubstr("0.25"));
    EXPECT_LT(text.find("MIX1>"), text.find("MIX10>"));

    executor.close();
    EXPECT_EQ(executor.prdct(), "");
}

TEST(Neural, refusesModelsThatItCannotTrustOrRead)
{
    const Models models;
    // The archive and the sound would do for a prediction. Only the public key is from another
    // signer, so the refusal must come from the signature.
    CoreDlex unsigned_(models.path, -20, -1, std::make_shared<CoreDlmg>(ModuleSigner::make_().publicKey()));
    unsigned_.setrt(48000);
    play(unsigned_, 0.5, 4800);
    EXPECT_FALSE(unsigned_.loadm("warm"));

    EXPECT_FALSE(CoreDlex("", 0, 0, nullptr).isvld());
    std::ofstream(models.folder / "rubbish") << "</a></b>";
    EXPECT_FALSE(CoreDlex(models.folder / "rubbish", 0, 0, nullptr).isvld());
}

// A tone gives high values in the row of its band, in every column. Silence gives 1 everywhere, as values are
// relative to the loudest band.
TEST(Neural, featuresAreBandsOverTime)
{
    const FeatureImage image{.rows = 24, .columns = 3, .planes = 1, .frameSeconds = 0.02, .floor = -60};
    std::vector<double> tone(14400);
    for (size_t i = 0; i < tone.size(); ++i)
        tone[i] = std::sin(2 * M_PI * 1000 * static_cast<double>(i) / 48000);
    const std::vector<float> features = image.of(tone, tone, 48000);
    // This is the Bark scale: 26.81 * 1000 / (1960 + 1000) - 0.53 = 8.53, so the tone is in band
    // 8. With 24 bands and the highest in row 0, that is row 23 - 8 = 15.
    const int row = 23 - static_cast<int>(26.81 * 1000 / 2960 - 0.53);    // the highest band comes first
    for (int column = 0; column < 3; ++column) {
        EXPECT_GT(features[row * 3 + column], 0.97);
        // Index `column` alone is row 0, the highest band, which the tone doesn't reach.
        EXPECT_LT(features[column], 0.2);
    }
    EXPECT_THAT(image.of(std::vector<double>(4800), std::vector<double>(4800), 48000), testing::Each(1));
    // The extra parentheses keep the macro from splitting its argument at the commas inside the
    // braces.
    EXPECT_FALSE((FeatureImage{.rows = 24, .columns = 3, .planes = 1, .frameSeconds = 0}.valid(48000)));
}

// A model must be trained with the same features that an engine passes to it, for any number of planes.
TEST(Neural, featuresOfACaptureAreThoseThatAnEngineSees)
{
    const TemporaryFolder folder;
    std::vector<double> channels[2] = {noise(1, 14400), noise(2, 14400)};
    for (auto& channel : channels)
        for (size_t i = 0; i < channel.size(); ++i)
            channel[i] = static_cast<float>(channel[i] / (1 + i * 0.01));
    CoreWavs wave(2, 48000, std::ssize(channels[0]), false, false);
    wave.setdt(std::ssize(channels[0]), channels[0].data(), channels[1].data());
    // The buffer must have the full size before wrtmm fills it.
    std::string content(wave.getmd(), 0);
    wave.wrtmm(content.data());
    CoreFsys archive(std::make_shared<CorePool>());
    bool made = false;
    archive.setit(archive.crtit(made, CoreButl::sCextwav), content.data(), std::ssize(content));
    ASSERT_TRUE(archive.savea(folder / "1.v2k", ArchiveChecksum::none, CoreXmlm::plain));

    for (const int planes : {1, 2, 3}) {
        const FeatureImage image{
            .rows = 24, .columns = 3, .planes = planes, .frameSeconds = 0.02, .floor = -60};
        const std::string file = folder / std::to_string(planes);
        ASSERT_TRUE(image.exportWave(folder / "1.v2k", "0", "0", file, 0));
        const std::vector<float> seen = image.of(channels[0], channels[1], 48000);
        const std::string exported = readFile(file).value();
        // memcmp reads the size of the export from both buffers, so the sizes have to match first.
        ASSERT_EQ(exported.size(), seen.size() * sizeof(float));
        EXPECT_EQ(std::memcmp(exported.data(), seen.data(), exported.size()), 0) << planes;
        // Two constant images would also be equal. More than half of the values must be distinct,
        // so the comparison means something.
        EXPECT_GT(std::set(seen.begin(), seen.end()).size(), seen.size() / 2) << planes;
    }
}

TEST(Neural, controlsAreConvertedToAnotherDevicesScales)
{
    const TemporaryFolder folder;
    // Each stream is a temporary that closes at the end of its statement, so the files are
    // complete before they are read.
    std::ofstream(folder / "maps")
        << "head\na;;Out;MIX1;up;;;\na;;Back;MIX2;down;;;\na;;Gated;MIX3;up;MIX1;0.9;1\n";
    std::ofstream(folder / "scales") << "up;SRC;0;10;20\nup;DEST;0;20\ndown;SRC;0;;20\ndown;DEST;20;0\n";
    std::ofstream(folder / "in.xml")
        << "<PROGRAM><MIX1>0.75</MIX1><MIX2>0.75</MIX2><MIX3>0.5</MIX3><X>1</X></PROGRAM>";
    CoreDlts transforms(';');
    ASSERT_TRUE(transforms.init_(folder / "maps", folder / "scales"));
    ASSERT_TRUE(transforms.prcss(folder / "in.xml", folder / "out.xml"));
    CoreXml_ out;
    const CoreNode* program = out.getff(folder / "out.xml")->getcd("PROGRAM");
    // On the scale "up", 0.75 lies halfway between 10 and 20. That is 15, or 15 / 20 = 0.75 of the
    // target scale.
    EXPECT_EQ(program->getld("Out"), 0.75);
    // "down" also gives 15, with its empty middle point filled in, but its target runs from 20 to
    // 0: (20 - 15) / 20 = 0.25.
    EXPECT_EQ(program->getld("Back"), 0.25);
    EXPECT_EQ(program->getld("Gated"), 0.5);
    // X has no row in the maps, so it doesn't appear in the output.
    EXPECT_EQ(program->getcn().size(), 3u);
    EXPECT_FALSE(transforms.init_(folder / "none", folder / "scales"));
}
