#include "BuiltCommand.h"
#include "CoreWvfr.h"
#include "HostedInstance.h"
#include "ReferenceSound.h"

#include <cstring>
#include <gtest/gtest.h>

namespace {

constexpr int spectra = 4, bands = 24;

// A program, a model of the same name that sets the program's controls, and a panel with a preset menu. The
// code of the model returns its input.
struct Models : Gains {
    Models()
    {
        program("Warm", "<MIX1>0.0</MIX1><MIX2>0.0</MIX2><MIX3>0.0</MIX3>");
        std::filesystem::create_directories(folder / "Skins/Menu");
        std::filesystem::create_directory(folder / "Models");
        replaceFile(
            folder / "Skins/Menu/ROM.XML",
            "<SKIN><GLOBAL><PRESETSMENUMINX>0.0</PRESETSMENUMINX><PRESETSMENUMINY>0.0</PRESETSMENUMINY>"
            "<PRESETSMENUMAXX>99</PRESETSMENUMAXX><PRESETSMENUMAXY>99</PRESETSMENUMAXY></GLOBAL></SKIN>");

        replaceFile(folder / "Models/ROM.XML",
                    "<DLSETUP><DLAQTIME>1</DLAQTIME><DLFFTSIZE>50000</DLFFTSIZE><DLTIMEPX>" +
                        std::to_string(spectra) + "</DLTIMEPX><DLFREQPX>" + std::to_string(bands) +
                        "</DLFREQPX><DLCHINPX>1</DLCHINPX><DLDBMIN>-90</DLDBMIN><DLBASE>Code.bin</DLBASE>"
                        "<DLTEMPLATE>Controls.xml</DLTEMPLATE><SETUP><PROGRAM><FILENAME>Warm</FILENAME>"
                        "<ORIGINALFILENAME>Warm.dat</ORIGINALFILENAME></PROGRAM></SETUP></DLSETUP>");
        std::string controls;
        for (int i = 1; i <= spectra * bands; ++i)
            controls += "<MIX" + std::to_string(i) + ">1</MIX" + std::to_string(i) + ">";
        replaceFile(folder / "Models/Controls.xml", "<PROGRAM>" + controls + "</PROGRAM>");
        replaceFile(folder / "Models/Warm.dat", "a model");
        const auto programs = std::filesystem::canonical("/proc/self/exe").parent_path();
        std::filesystem::copy_file(programs / "../lib/libEcho.so", folder / "Models/Codemacx64.bin");
    }
    std::string capture() const    // returns the path of the captured sound; empty until there is one
    {
        for (const auto& file : std::filesystem::recursive_directory_iterator(folder / "Captures"))
            if (CoreButl::getfx(file.path().string()) == CoreButl::sCextv2k)
                return file.path().string();
        return {};
    }
};

// Returns the captured sound and some silence. HostedInstance only plays whole blocks, so without the
// silence, the end of the sound would be missing.
std::vector<double> soundOf(const std::string& capture)
{
    const auto archive = std::make_shared<CoreFsys>(std::make_shared<CorePool>());
    archive->loada(capture);
    CoreWvfr wave(archive);
    EXPECT_TRUE(wave.open_(CoreButl::sCextwav, false));
    std::vector<double> left(wave.getdr(true)), right(left.size());
    wave.getdt(wave.getdr(true), left.data(), right.data());
    left.resize(left.size() + 256);
    return left;
}

}

TEST(Models, signRefusesToOverwriteItsOwnKey)
{
    const TemporaryFolder folder;
    ASSERT_EQ(BuiltCommand(folder, "Sign new Key").status, 0);
    const auto key = readFile(folder / "Key");
    EXPECT_NE(BuiltCommand(folder, "Sign Key Key").status, 0);
    EXPECT_EQ(readFile(folder / "Key"), key);
}

// Tests all steps to a new neural model: from the sound that an instance captures to the packed model that
// sets the panel's controls.
TEST(Models, aNewModelSetsThePanelsControlsFromTheSound)
{
    const Models data;
    std::filesystem::create_directory(data.folder / "Captures");
    {
        HostedInstance host(data, "<DLAQSUBPATH>Captures/</DLAQSUBPATH><DLAQPERIOD>1</DLAQPERIOD>"
                                  "<DLAQTIME>1</DLAQTIME>");
        ASSERT_TRUE(host.plays("Gain 1"));
        ASSERT_TRUE(soon([&] {
            host.play(reverb(1, 9600));
            return !data.capture().empty();
        }));
    }

    const BuiltCommand key(data.folder, "Sign new Key");
    for (const std::string& command : {std::string("Sign Key Models/Codemacx64.bin"),
                                       "Maker features Models/ROM.XML '" + data.capture() + "' Features.raw",
                                       std::string("Maker pack Models.v2k Models/*")}) {
        const BuiltCommand done(data.folder, command);
        ASSERT_EQ(done.status, 0) << done.text;
    }
    std::vector<float> features(spectra * bands);
    const std::string bytes = readFile(data.folder / "Features.raw").value();
    ASSERT_EQ(bytes.size(), features.size() * sizeof(float));
    std::memcpy(features.data(), bytes.data(), bytes.size());

    HostedInstance host(data,
                        "<MODULEKEYS>" + key.text +
                            "</MODULEKEYS><PRESETSUBPATH>./</PRESETSUBPATH><SKINSUBPATH>Skins/</SKINSUBPATH>"
                            "<SKINNAME>Menu</SKINNAME><DLPRESETSUBPATH>Models.v2k</DLPRESETSUBPATH>"
                            "<DLTHRESHOLD>-40</DLTHRESHOLD><DLWINDOW>1000000</DLWINDOW>");
    ASSERT_TRUE(host.plays("Gain 1"));
    host.openPanel();
    host.play(soundOf(data.capture()));

    std::vector<PopupItem> items(100);
    const auto warm = [&]() -> const PopupItem* {
        const size_t count = readRecords(host.effect.get(), PanelProperty::menuItems, std::span(items));
        for (const PopupItem& item : std::span(items).first(count))
            if (std::string_view(item.text).ends_with("Warm"))
                return &item;
        return nullptr;
    };
    ASSERT_TRUE(soon([&] { return warm(); }));
    writeRecord(host.effect.get(), PanelProperty::menuChoice, *warm());

    for (const int control : {0, 1})
        EXPECT_TRUE(soon([&] {
            return std::abs(host.effect->getParameter(control) - (1 + features[control]) / 2) < 1e-4;
        })) << control;

    // The engine must compute the same features from the sound as the command "Maker features".
    CoreXml_ seen;
    const CoreNode* program = seen.getfc(host.engine().getbs(Property::model))->getcd("PROGRAM");
    ASSERT_TRUE(program);
    for (int i = 0; i < spectra * bands; ++i)
        EXPECT_NEAR(program->getld("MIX" + CoreAnsx(i + 1)), features[i], 1e-5) << i;
}
