/*
 * The test loads each shipped program, uses the buttons and selectors of many pages, sets each
 * back, and expects the program's text to be as before. `ShippedPanel` supplies the text and the
 * sound of the loaded program, and `buttons` tells where to press. The sound is measured once
 * before all the switching and once after it, because a state that the text doesn't contain could
 * still be audible.
 */
#include "RealPanel.h"

#include <cmath>
#include <cstdlib>

namespace {

// A panel with the programs that come with the engine.
struct ShippedPanel : RealPanel {
    ShippedPanel() : RealPanel({.folder = RESOURCES}) {}

    CoreVdsp& view() { return *display->parameterView; }
    CoreAnsx text() { return view().getbs(Property::programState); }
    void load(int program)
    {
        view().setbi(Property::loadProgram, program);
        text();    // skipped: the first text may differ
    }

    // Plays a click, and returns the level of each slice of 50 ms, in decibels. A slice is long enough to
    // average out the changes by an oscillator.
    std::vector<double> hear()
    {
        // A slice has 44100 / 20 = 2205 samples, and 30 slices make 1.5 seconds.
        constexpr int rate = 44100, slice = rate / 20, slices = 30;
        // A second of silence lets earlier sound fade before the click.
        play(std::vector<double>(rate));
        std::vector<double> sound(slice * slices);
        sound[0] = 0.5;
        sound = play(std::move(sound));    // play() returns whole blocks, so the sound may get longer
        std::vector<double> levels;
        for (int begin = 0; begin < slice * slices; begin += slice) {
            double energy = 1e-6;    // -60 dB: quieter sound is ignored
            for (int i = begin; i < begin + slice; ++i)
                energy += sound[i] * sound[i];
            // The click alone has the energy 0.5 * 0.5 = 0.25, about -6 dB. Silence stays at -60
            // dB, so the logarithm never gets 0.
            levels.push_back(10 * std::log10(energy));
        }
        return levels;
    }

private:
    std::vector<double> play(std::vector<double> sound)
    {
        constexpr long block = 512;
        // Rounds up to whole blocks: 44100 samples become 87 * 512 = 44544.
        sound.resize((sound.size() + block - 1) / block * block);
        std::vector<double> right = sound;
        // Inputs and outputs are the same rows, so each block is replaced in place. Only the left
        // channel is returned.
        for (long at = 0; at < std::ssize(sound); at += block)
            engine->prcss({.inputs = {.rows = {&sound[at], &right[at]}, .doubles = true},
                           .outputs = {.rows = {&sound[at], &right[at]}, .doubles = true},
                           .frames = block},
                          2);
        return sound;
    }
};

// `page` makes the page on which the button is pressed at `column` and `row`; `name` only labels a
// failure.
struct Button {
    PageMaker* page;
    int column, row;
    const char* name;
};
constexpr Button buttons[] = {
    {programPage, 50, 2, "BYPASS"},
    {simpleProgramPage, 50, 1, "BYPASS"},
    {programPage, 40, 2, "ECONO"},
    {kernelPage, 50, 1, "ECONO"},
    {kernelPage, 40, 1, "MONO-L"},
    {kernelPage, 50, 2, "SPLITH"},
    {midiPage, 32, 2, "learning"},
    {kernelPage, 23, 5, "the clean kernel's arrow"},
    {kernelPage, 23, 6, "the even kernels' arrow"},
    {kernelPage, 23, 7, "the odd kernels' arrow"},
};

// Returns the first difference with the text around it, or nothing if the texts are equal.
std::string change(const CoreAnsx& before, const CoreAnsx& after)
{
    const std::string &a = before.str(), &b = after.str();
    const auto [old, fresh] = std::ranges::mismatch(a, b);
    const auto around = [](const std::string& text, std::string::const_iterator at) {
        const size_t place = at - text.begin();
        // Shows up to 30 characters before the difference, 60 in all. The minimum keeps the
        // unsigned start from going below 0: a difference at place 10 starts the text at 0.
        return text.substr(place - std::min<size_t>(place, 30), 60);
    };
    // If one text is the beginning of the other, only one iterator is at its end, and that counts
    // as a difference.
    return old == a.end() && fresh == b.end() ? "" : around(a, old) + " -> " + around(b, fresh);
}

}

// Switching back must undo everything that a switch has changed.
TEST(Switches, switchingOnAndOffAgainLeavesEachProgramUnchanged)
{
    const TemporaryFolder home;
    setenv("HOME", home.path.c_str(), 1);
    ShippedPanel panel;
    ASSERT_TRUE(panel.starts());
    CoreVdsp& engine = panel.view();
    int programs = 0;
    // Asks for the next program from a slot onwards, until the answer is no longer positive.
    for (int program = engine.getbi(Property::nextSlot, At(1, 1)); program > 0;
         program = engine.getbi(Property::nextSlot, At(program + 1, 1)), ++programs) {
        panel.load(program);
        const std::string name = engine.getbs(Property::programName).str();
        CoreAnsx text = panel.text();
        const auto sound = panel.hear();

        const auto expectNoChange = [&](const std::string& what) {
            // The new text becomes the base of the next check, so one lasting change is reported
            // once and not for every later button.
            const CoreAnsx before = std::exchange(text, panel.text());
            EXPECT_EQ(change(before, text), "") << name << ": " << what;
        };
        for (const Button& button : buttons) {
            RealPage page(panel, button.page);
            // The first press switches, and the second switches back.
            for (int press = 0; press < 2; ++press) {
                page.press(button.column, button.row);
                page.idle(3);
            }
            expectNoChange(button.name);
        }
        for (PageMaker* const make :
             {lfoPage, globalPage, functionPage, followerPage, envelopePage, dynamicsPage, masterPage}) {
            RealPage page(panel, make);
            page.idle();
            for (int i = 0; const auto selector = page.desk.selectors.gettx(i); ++i) {
                // Outside the global page, only lists of at most two entries are used: an entry 2
                // that isn't empty means a third choice.
                if (selector->isrng() || (make != globalPage && selector->getel(2) != ""))
                    continue;
                const int before = selector->getel();
                // Chooses another entry and then the old one: 1 and 0 if it was 0, otherwise 0 and
                // the old one.
                for (const int chosen : {before == 0 ? 1 : 0, before}) {
                    page.desk.selectors.gettx(i)->setel(chosen);    // a load may have replaced `selector`
                    page.idle(3);
                }
                expectNoChange(textOf(*page.desk.buffer, 1, 0, 0, 20) + std::to_string(i));
            }
        }
        for (PageMaker* const make : {kernelPage, globalPage, envelopePage, dynamicsPage}) {
            RealPage page(panel, make);
            for (int i = 0; const auto selector = page.desk.selectors.gettx(i); ++i) {
                const double before = selector->getvl();
                // Halves a number and then restores it exactly.
                for (const double chosen : {0.5 * before, before}) {
                    if (selector->isrng())
                        selector->setrg(chosen);
                    page.idle(3);
                }
                expectNoChange(textOf(*page.desk.buffer, 1, 0, 0, 20) + std::to_string(i));
            }
        }
        // Each slice may differ by 1 dB, as the sound needn't repeat to the sample.
        EXPECT_THAT(panel.hear(), testing::Pointwise(testing::DoubleNear(1), sound)) << name;
    }
    // Without this, the test would pass if no program were found.
    EXPECT_GE(programs, 5);
}
