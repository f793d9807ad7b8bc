#include "Files.h"
#include "Renderer.h"
#include "TemporaryFolder.h"

#include <gtest/gtest.h>

TEST(Renderer, playsFilesOfAnyRateAndWidthWithoutDelay)
{
    const TemporaryFolder folder;
    for (const int rate : {44100, 96000})
        for (const short channels : {1, 2}) {
            Sound file{.rate = rate, .channels = channels, .left = std::vector<double>(3000)};
            if (channels > 1)
                file.right = file.left;
            file.left[1000] = 0.5;
            file.write(folder / "in.wav");

            Renderer renderer(RESOURCES, rate);
            renderer.choose("through");
            const Sound output = renderer.play(Sound::read(folder / "in.wav"));
            EXPECT_EQ(output.rate, rate);
            ASSERT_GE(output.frames(), 3000);
            EXPECT_EQ(output.left[1000], 0.5);
            EXPECT_EQ(output.right[1000], channels == 1 ? 0.5 : 0);
            EXPECT_EQ(std::ranges::count(output.left, 0.0), output.frames() - 1);
        }
}

TEST(Renderer, findsProgramsInTheHomeFolder)
{
    const TemporaryFolder home;
    std::filesystem::create_directories(home / "Vorlan3/Programs");
    replaceFile(home / "Vorlan3/Programs/Half.xml",
                "<PROGRAM><NAME>Half</NAME><GAININ>0.0</GAININ><GAINOUT>0.0</GAINOUT><A1><CONTROL>"
                "<GAINPADFACTOR>-6.0206</GAINPADFACTOR></CONTROL></A1></PROGRAM>");
    setenv("HOME", home.path.c_str(), 1);
    Renderer renderer(RESOURCES, 44100);
    renderer.choose("Half");
    EXPECT_NEAR(renderer.play({.channels = 1, .left = {0.5}}).left[0], 0.25, 1e-6);
}

TEST(Renderer, saysWhatIsWrong)
{
    const TemporaryFolder folder;
    replaceFile(folder / "text.wav", "no sound");
    const auto failure = [](auto act) {
        try {
            act();
            return CoreAnsx();
        } catch (const CoreAnsx& text) {
            return text;
        }
    };
    const auto path = [&](const char* name) { return CoreAnsx(folder / name); };
    EXPECT_EQ(failure([&] { Sound::read(path("none.wav")); }), path("none.wav") + " is not there");
    EXPECT_EQ(failure([&] { Sound::read(path("text.wav")); }),
              path("text.wav") + " is no WAV or Wave64 file");
    EXPECT_EQ(failure([&] { Sound().write(path("none/out.wav")); }),
              path("none/out.wav") + " can't be written");
    EXPECT_EQ(failure([] { Renderer(RESOURCES, 44100).choose("Nothing"); }).SubString(1, 49),
              "There is no program Nothing among Through, Room, ");
    EXPECT_NE(failure([&] { Renderer(path(""), 44100); }), "");
}
