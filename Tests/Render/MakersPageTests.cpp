#include "Files.h"
#include "Sound.h"
#include "TemporaryFolder.h"

#include <cmath>
#include <filesystem>
#include <gtest/gtest.h>
#include <regex>

namespace {

// All that the page shows, as somebody would type it. A document goes into the file that the text before it
// names.
std::string scriptOf(const std::string& page)
{
    const std::regex block("(?:`([^`]*)`:\n\n)?```(bash|xml)\n([^`]*)```");
    std::string script = "set -euo pipefail\ncmake() { :; }    # it has built all that\n";
    for (std::sregex_iterator found(page.begin(), page.end(), block), end; found != end; ++found) {
        const std::string file = (*found)[1], text = (*found)[3];
        script += (*found)[2] == "xml"
                      ? "cat >" + file + " <<'END OF DOCUMENT'\n" + text + "END OF DOCUMENT\n"
                      : text;
    }
    return script;
}

// The furthest that a recording is from another, in decibels, over all moments in which both sound.
double distance(const Sound& a, const Sound& b)
{
    constexpr long moment = 96;
    const auto levelAt = [](const Sound& sound, long from) {
        double peak = 0;
        for (long i = from; i < from + moment; ++i)
            peak = std::max(peak, std::abs(sound.left[i]));
        return 20 * std::log10(peak);
    };
    double furthest = 0;
    for (long i = 0; i + moment < std::min(a.frames(), b.frames()); i += moment)
        if (levelAt(a, i) > -60)
            furthest = std::max(furthest, std::abs(levelAt(a, i) - levelAt(b, i)));
    return furthest;
}

}    // namespace

TEST(MakersPage, leadsFromADeviceToItsProgram)
{
    const std::filesystem::path built = std::filesystem::path(RESOURCES).parent_path().parent_path();
    const std::filesystem::path pages = std::filesystem::path(PROGRAMS_PAGE).parent_path();
    const TemporaryFolder home;
    std::filesystem::create_directories(home / "house/build");
    std::filesystem::create_directory_symlink(built, home / "house/build/release");

    std::string script = scriptOf(readFile((pages / "Makers.md").string()).value());
    const std::string compared = "Render \"$data\" Tone.wav Mine Mine.wav";    // it shows this twice
    script.insert(script.find('\n', script.find(compared)), "\ncp Mine.wav First.wav");
    replaceFile(home / "script", script);
    setenv("HOME", home.path.c_str(), 1);
    const std::string run = "cd ~/house && bash ~/script >~/output 2>&1";
    ASSERT_EQ(std::system(run.c_str()), 0) << readFile(home / "output").value_or("");

    const auto sound = [&](const char* name) {
        return Sound::read(home / ("Vorlan3/Vectors/" + std::string(name)));
    };
    const Sound device = sound("Comp.wav");
    EXPECT_LT(distance(device, sound("First.wav")), 3);
    EXPECT_LT(distance(device, sound("Mine.wav")), 1);
}
