/*
 * Runs the command Maker in a temporary home folder and checks its status, its text and the files
 * it leaves. Workshop supplies the input: device() writes the document, record() has Maker make
 * the tone from it and plays that tone through a simulated compressor, and build, fit or compare
 * then read the recording. The order matters, since record() uses the Device.xml that is there at
 * that moment, and fit and compare also need the tables from modelDocuments(). The later tests
 * need no recording; they export, measure or pack programs and models.
 */
#include "BuiltCommand.h"
#include "CoreWvfr.h"
#include "Levels.h"
#include "MakersPage.h"
#include "RecentErrors.h"
#include "Renderer.h"

#include <cmath>
#include <fstream>
#include <gmock/gmock.h>
#include <map>

// Tests of the command Maker, with a simulated compressor as the device that a maker records.
namespace {

using testing::HasSubstr;
using testing::Not;

struct Workshop {
    Workshop()
    {
        // Maker and the scripts inherit this variable, and so does a Renderer in the test's own
        // process. It holds for the whole process, so the Workshop made last decides which home
        // folder is used.
        setenv("HOME", folder.path.c_str(), 1);
        std::filesystem::create_directories(folder / "Vorlan3/Programs");
        std::filesystem::create_directories(folder / "Vorlan3/Vectors");
    }

    // The command runs inside the temporary folder, which is why the tests can pass bare names
    // such as Device.xml.
    BuiltCommand maker(const std::string& arguments) const { return {folder, "Maker " + arguments}; }

    // Replaces the whole document. A change in `tone` needs a new record(), because the tone
    // itself changes; tags in `others` stand beside TONE, so an existing recording can be used
    // again.
    void device(const std::string& tone, const std::string& others = "") const
    {
        replaceFile(folder / "Device.xml", "<DEVICE><TONE>" + tone + "</TONE>" + others + "</DEVICE>");
    }
    // Plays the tone through a compressor that follows the sound's power, or its level in decibels.
    void record(bool followsDecibels = false) const
    {
        // A failed ASSERT leaves only this method. The test goes on, without a new Device.wav.
        ASSERT_EQ(maker("tone Device.xml Tone.wav").status, 0);
        Sound sound = Sound::read(folder / "Tone.wav");
        // The share of the remaining way that a follower covers in one sample. For 0.01 s at 48000
        // Hz it is 1 - exp(-1/480), about 0.0021, so after 0.01 s some 63 % of the way is done.
        const auto part = [&](double seconds) { return 1 - std::exp(-1 / (seconds * sound.rate)); };
        // The caller says whether it is an attack, because the directions differ: a power that
        // rises is an attack, but so is a gain that falls.
        const auto follow = [attack = part(attackTime), release = part(0.05)](double& value, double target,
                                                                              bool attacks) {
            value += (target - value) * (attacks ? attack : release);
        };
        // The held peak falls with a time of 0.5 ms, which bridges the zero crossings of the wave,
        // so the target doesn't swing with each cycle.
        const double fall = part(0.0005);
        double power = 0, held = 0, gain = 0;
        for (double& sample : sound.left) {
            const double input = sample * sample;
            follow(power, input, input > power);
            held = std::max(std::abs(sample), held * (1 - fall));
            const double target = gainAt(decibelsOf(held));
            follow(gain, target, target < gain);
            // Both followers run in either mode, and the flag only picks the one that is heard.
            // The power is a square, so its decibels are twice those of the level and are halved:
            // 0.25 stands for a level of 0.5.
            sample *= gainOf(followsDecibels ? gain : gainAt(decibelsOf(power) / 2));
        }
        sound.right = sound.left;
        sound.write(folder / "Device.wav");
    }
    // The release is fixed at 0.05 s, but a test may change the attack before it calls record().
    double attackTime = 0.01;
    // A threshold of -24 dB and a ratio of 2 to 1: a level of 0 gives -12 dB, -12 gives -6 dB, and
    // from -24 dB down the gain stays 0 dB.
    static double gainAt(double level) { return std::min(0.0, -0.5 * (level + 24)); }    // both in decibels

    // Writes a table: a document that names a file for each level, and the files, which hold the numbers.
    void numbers(const std::string& name, const std::map<double, double>& byLevel) const
    {
        std::string elements;
        for (const auto& [level, number] : byLevel) {
            // The level is part of the name, as in Attacks0.25.csv or Gains-3.csv. Tests that
            // damage a single file rely on these names.
            const std::string file = name + CoreAnsx(level).str() + ".csv";
            std::ofstream(folder / file) << CoreAnsx(number).str() << ";";
            elements += "<ELEMENT><FILENAME>" + file + "</FILENAME><BUSWEIGHT>" + CoreAnsx(level).str() +
                        "</BUSWEIGHT></ELEMENT>";
        }
        replaceFile(folder / (name + ".xml"), "<VECTOR>" + elements + "</VECTOR>");
    }
    // Writes all three tables afresh, which also undoes whatever a test or a fit changed in them.
    // The gains are the true ones of the compressor, as factors for levels in decibels. The times,
    // 0.005 and 0.03 s, differ from the recorded 0.01 and 0.05 s, so a fit starts away from the
    // device.
    void modelDocuments() const
    {
        std::map<double, double> gains;
        for (int level = -40; level <= 0; ++level)
            gains[level] = gainOf(gainAt(level));
        numbers("Gains", gains);
        numbers("Attacks", {{0.25, 0.005}, {0.5, 0.005}, {0.75, 0.005}, {1, 0.005}});
        numbers("Releases", {{0.25, 0.03}, {0.5, 0.03}, {0.75, 0.03}, {1, 0.03}});
    }
    bool has(const std::string& name) const { return std::filesystem::exists(folder / name); }

    const TemporaryFolder folder;
};

constexpr const char* attackTone = "<LEVELS>3</LEVELS><LENGTH>0.1</LENGTH><PAUSE>0.2</PAUSE>";

// Calls `change` once for each channel, with the samples and the rate. It may change the length,
// but has to do the same to both channels.
void changeSound(const std::string& from, const std::string& to, auto change)
{
    Sound sound = Sound::read(from);
    for (auto* channel : {&sound.left, &sound.right})
        change(*channel, sound.rate);
    sound.write(to);
}

}

// A command that fails must say so, and must leave an older model as it is.
TEST(Maker, saysWhatIsWrongWithARecording)
{
    const Workshop shop;
    shop.device(attackTone);
    shop.record();
    const auto make = [&](const std::string& name, auto change) {
        changeSound(shop.folder / "Device.wav", shop.folder / name, change);
    };
    make("Silent.wav", [](auto& samples, int) { std::ranges::fill(samples, 0); });
    // Three levels of 0.1 s, each with a pause of 0.2 s, take 0.9 s, so 0.8 s has room for only
    // two whole ones.
    make("Short.wav", [](auto& samples, int rate) { samples.resize(rate * 0.8); });
    // `rate` zeros are one second, whatever the rate is, hence the 1.00 s in the message.
    // Early.wav loses a tenth of that.
    make("Late.wav", [](auto& samples, int rate) { samples.insert(samples.begin(), rate, 0); });
    make("Early.wav",
         [](auto& samples, int rate) { samples.erase(samples.begin(), samples.begin() + rate / 10); });
    // The file exists but holds no sound, so the reason differs from that for None.wav, which is
    // never made.
    replaceFile(shop.folder / "Text.wav", "no sound");

    // The unchanged recording has to work first. Only then do the failures below come from the
    // changes made to it.
    const BuiltCommand built = shop.maker("build Device.xml Device.wav");
    ASSERT_EQ(built.status, 0) << built.text;
    EXPECT_THAT(built.text, Not(HasSubstr("still moves")));
    const std::string older = "an older model";
    for (const auto& [recording, reason] : std::map<std::string, std::string>{
             {"None", "is not there"},
             {"Text", "can't be read"},
             {"Silent", "nothing louder than -30 dB"},
             {"Short", "has 2 of 3"},
             {"Late", "1.00 s late"},
             {"Early", "0.10 s early"},
         }) {
        // A model goes into a folder named after the document, in a file named after the
        // recording. The older text is put exactly where a build would write.
        replaceFile(shop.folder / ("Device/" + recording + ".xml"), older);
        const BuiltCommand answer = shop.maker("build Device.xml " + recording + ".wav");
        EXPECT_NE(answer.status, 0) << recording;
        EXPECT_THAT(answer.text, HasSubstr(recording + ".wav"));
        EXPECT_THAT(answer.text, HasSubstr(reason));
        EXPECT_EQ(readFile(shop.folder / ("Device/" + recording + ".xml")), older);
    }

    shop.modelDocuments();
    const BuiltCommand fitted = shop.maker("fit Device.xml Late.wav Gains.xml Attacks.xml Releases.xml");
    EXPECT_THAT(fitted.text, HasSubstr("1.00 s late"));

    // A plain file now has the name of the folder that the model needs, so the folder can't be
    // made.
    std::filesystem::remove_all(shop.folder / "Device");
    replaceFile(shop.folder / "Device", "no folder");
    const BuiltCommand unwritable = shop.maker("build Device.xml Device.wav");
    EXPECT_NE(unwritable.status, 0);
    EXPECT_THAT(unwritable.text, HasSubstr("NOT SAVED"));

    // 0.02 s is only two attack times, so about 14 % of the way (exp(-2)) is still left when the
    // tone ends. With 0.1 s it is ten attack times and the gain has settled.
    shop.device("<LEVELS>3</LEVELS><LENGTH>0.02</LENGTH><PAUSE>0.2</PAUSE>");
    shop.record();
    EXPECT_THAT(shop.maker("build Device.xml Device.wav").text, HasSubstr("still moves"));
}

// Clipping must be found wherever the loudest moments lie, and also when the recording was made softer after
// it was clipped. A device that only distorts must not be reported as clipped.
TEST(Maker, saysWhenARecordingIsClipped)
{
    const Workshop shop;
    shop.device(attackTone);
    shop.record();    // bursts begin up to 12 dB louder than they end
    struct Case {
        const char* name;
        double gain, limit;
        bool clipped;
    };
    // The sound is scaled to a peak of `gain` and then cut at `limit`, so it is clipped only where
    // the gain is the larger one. In the second case a peak of 2 passes uncut, and in the last one
    // a peak of 1 is cut at 0.5, far below full scale.
    for (const auto& [name, gain, limit, clipped] : {
             Case{"at full scale", 1, 1, false},
             {"above it", 2, 2, false},
             {"a little too loud", 1.5, 1, true},
             {"far too loud", 8, 1, true},
             {"made softer", 1, 0.5, true},
         }) {
        changeSound(shop.folder / "Device.wav", shop.folder / "Loud.wav", [&](auto& samples, int) {
            const double peak = *std::ranges::max_element(samples);
            for (double& sample : samples)
                sample = std::clamp(sample * gain / peak, -limit, limit);
        });
        const BuiltCommand answer = shop.maker("build Device.xml Loud.wav");
        // Clipping is only reported. The model is still built, so the status stays 0 in every
        // case.
        EXPECT_EQ(answer.status, 0) << name << answer.text;
        EXPECT_EQ(answer.text.find("is clipped at") != std::string::npos, clipped) << name << answer.text;
    }
    // Bends the wave smoothly without a flat top: 1 stays 1, while 0.5 rises to about 0.70.
    changeSound(shop.folder / "Device.wav", shop.folder / "Warm.wav", [](auto& samples, int) {
        for (double& sample : samples)
            sample = std::tanh(1.5 * sample) / std::tanh(1.5);
    });
    EXPECT_THAT(shop.maker("build Device.xml Warm.wav").text, Not(HasSubstr("clipped")));
}

TEST(Maker, saysWhatIsWrongWithADocument)
{
    const Workshop shop;
    shop.device(attackTone);
    shop.record();
    const std::string fit = "fit Device.xml Device.wav Gains.xml Attacks.xml Releases.xml";
    // Changes only the first place where `old` occurs. If it occurs nowhere, text.replace()
    // throws, so a case that no longer matches the tables can't pass unnoticed.
    const auto replace = [&](const std::string& file, const std::string& old, const std::string& with) {
        std::string text = readFile(shop.folder / file).value();
        text.replace(text.find(old), old.size(), with);
        replaceFile(shop.folder / file, text);
    };
    struct Fault {
        const char *file, *old, *with, *reason;
    };
    // "Is no number" also covers numbers outside the range of their place: a weight of -6 is
    // refused in Releases.xml, though the weights in Gains.xml run from -40 to 0, and a gain may
    // not be negative.
    for (const auto& [file, old, with, reason] : {
             Fault{"Attacks.xml", "<BUSWEIGHT>0.25</BUSWEIGHT>", "<BUSWEIGTH>1</BUSWEIGTH>", "no BUSWEIGHT"},
             Fault{"Attacks.xml", "<VECTOR>", "<VECTOR><ELEMNT>1</ELEMNT>", "no ELEMNT"},
             Fault{"Attacks.xml", "<VECTOR>", "<VECTOR", "Attacks.xml: Malformed"},
             Fault{"Attacks.xml", "s0.25.csv", "s0.2.csv", "Attacks0.2.csv can't be read"},
             Fault{"Attacks0.25.csv", "0.005", "fast", "fast is no number"},
             Fault{"Attacks0.25.csv", ";", "", "doesn't end in"},
             Fault{"Releases.xml", ">0.25<", ">-6<", "-6 is no number"},
             Fault{"Gains-3.csv", "0.", "-0.", "is no number"},
         }) {
        // The tables are written again for each case, so that it has its own fault and none of
        // those before it.
        shop.modelDocuments();
        replace(file, old, with);
        const BuiltCommand answer = shop.maker(fit);
        EXPECT_NE(answer.status, 0) << with;
        EXPECT_THAT(answer.text, HasSubstr(reason));
    }
    EXPECT_THAT(shop.maker("build Device.xml Device.wav None.xml").text, HasSubstr("None.xml can't be read"));

    // Both types are refused by build, because times can't be read from such tones. The sound is
    // recorded anew, since TYPE changes the tone itself.
    for (const char* type : {"1", "3"}) {
        shop.device(std::string(attackTone) + "<TYPE>" + type + "</TYPE>");
        shop.record();
        const BuiltCommand answer = shop.maker("build Device.xml Device.wav");
        EXPECT_NE(answer.status, 0) << type;
        EXPECT_THAT(answer.text, HasSubstr("only a sine or a square shows times"));
    }
}

// Follows the makers' page, with the threshold and the ratio of the simulated compressor.
TEST(Maker, makesAProgramOfADeviceThatWorksInDecibels)
{
    std::string page = makersPage();
    // Changes every place on the page. The search goes on behind the inserted text, so it ends
    // even if `with` contains `old`.
    const auto replace = [&](const std::string& old, const std::string& with) {
        for (size_t at = page.find(old); at != page.npos; at = page.find(old, at + with.size()))
            page.replace(at, old.size(), with);
    };
    // Gives the text between the first `begin` and the next `end`, without either of them. It
    // reads the page as it is at the call, so the replacements below have to come before it is
    // used.
    const auto between = [&](const std::string& begin, const std::string& end) {
        const size_t place = page.find(begin) + begin.size();
        return page.substr(place, page.find(end, place) - place);
    };
    replace("<LEVELS>25<", "<LEVELS>30<");    // goes down to levels that the device doesn't change
    replace("<MIX1>-0.2<", "<MIX1>-0.04<");
    // 0.5 is the slope in gainAt().
    replace("<RATIOCOMSOURCE>0.25<", "<RATIOCOMSOURCE>0.5<");

    // Each pair is an attack time of the device and the largest distance allowed between its
    // recording and the program's sound. The faster device is allowed more.
    for (const auto& [attack, furthest] : {std::pair(0.01, 1.0), {0.002, 1.5}}) {
        Workshop shop;
        shop.attackTime = attack;
        const std::string here = "Vorlan3/Vectors/";
        // record() knows only Device.xml and Device.wav, so each document from the page takes that
        // name first, and the results then move to the names that the page uses.
        for (const std::string recording : {"Comp", "Release"}) {
            const std::string device = between("cat >" + recording + ".xml <<END\n", "END\n");
            replaceFile(shop.folder / "Device.xml", device);
            shop.record(true);
            replaceFile(shop.folder / (here + recording + ".xml"), device);
            std::filesystem::rename(shop.folder / "Device.wav", shop.folder / (here + recording + ".wav"));
        }
        // Each record() overwrites Tone.wav, so the one moved here belongs to Release, the last of
        // the two. That is also the recording compared at the end, so the order of the names
        // matters.
        std::filesystem::rename(shop.folder / "Tone.wav", shop.folder / (here + "Tone.wav"));
        // Runs the page's own commands in the folder where the recordings now lie. between() drops
        // its first marker, so "list() {" is put back by hand before the body of that function.
        replaceFile(shop.folder / "script",
                    "cd ~/Vorlan3/Vectors\ndata=$built/Resources\ncp \"$data/Vectors/Leveler.wav\" .\n"
                    "Maker build Comp.xml Comp.wav >Comp.txt\nlist() {" +
                        between("list() {", "```") +
                        scriptOf(between("## Devices that work in decibels", "\n## ")));
        const BuiltCommand done(shop.folder, "bash script");
        ASSERT_EQ(done.status, 0) << done.text;

        const auto built = [&](const std::string& file) { return shop.folder / (here + file); };
        // All these levels are above the threshold of -24 dB, where the device has a gain to move
        // and thus an attack to measure. Each must be found to within 1 ms.
        for (int level = 0; level >= -18; level -= 2) {
            const std::string file = "DbComp/Comp (" + std::to_string(level) + ".00 dB).csv";
            EXPECT_NEAR(CoreAnsx(readFile(built(file)).value_or("")).ToDouble(), attack, 0.001) << level;
        }
        EXPECT_LT(distance(Sound::read(built("Release.wav")), Sound::read(built("Decibels.wav"))), furthest);
    }
}

// The table is in the document's folder, but the recording may be elsewhere.
TEST(Maker, findsATableBesideTheDocument)
{
    const Workshop shop;
    shop.device(attackTone);
    shop.record();
    shop.numbers("Table", {{-12, 1}, {0, 0}});
    std::filesystem::create_directory(shop.folder / "Recorded");
    std::filesystem::copy_file(shop.folder / "Device.wav", shop.folder / "Recorded/Device.wav");
    for (const char* recording : {"Device.wav", "Recorded/Device.wav"}) {
        const BuiltCommand built = shop.maker("build Device.xml " + std::string(recording) + " Table.xml");
        ASSERT_EQ(built.status, 0) << built.text;
    }
    const std::string loudest = "Device/Device (0.00 dB).csv";
    EXPECT_EQ(readFile(shop.folder / ("Recorded/" + loudest)), readFile(shop.folder / loudest));
}

// PERHOLD makes documents for single hold times. ATTACKSEARCH and RELEASESEARCH change which stretches of the
// recording a fit uses.
TEST(Maker, appliesEachKeyOfADevice)
{
    const Workshop shop;
    const std::string tone =
        "<LEVELS>2</LEVELS><LENGTH>0.1</LENGTH><PAUSE>0.2</PAUSE><SECONDLENGTH>0.3</SECONDLENGTH>"
        "<SECONDOFFSET>-12</SECONDOFFSET><HOLDTIME>0.06</HOLDTIME><HOLDTIME>0.08</HOLDTIME>"
        "<HOLDTIME>0.1</HOLDTIME>";
    shop.device(tone);
    shop.record();
    const std::string split = "<SEGMENTS>4</SEGMENTS><SPLIT>1</SPLIT>";
    struct Case {
        std::string keys;
        std::vector<int> holds;    // hold times that get a document of their own
    };
    // Hold times count from 0, and the first one never gets a document here. Of the three, PERHOLD
    // alone gives 1 and 2; FIRSTHOLD and LASTHOLD narrow that range from below and from above.
    for (const auto& [keys, holds] : {
             Case{"", {}},
             Case{"<PERHOLD>1</PERHOLD>", {1, 2}},
             Case{"<PERHOLD>1</PERHOLD><FIRSTHOLD>2</FIRSTHOLD>", {2}},
             Case{"<PERHOLD>1</PERHOLD><LASTHOLD>1</LASTHOLD>", {1}},
         }) {
        // Documents from the case before would otherwise still be there and be counted for this
        // one.
        std::filesystem::remove_all(shop.folder / "Device");
        // The tone is the same in each case, so the recording made above stays valid.
        shop.device(tone, "<MODEL>" + split + keys + "</MODEL>");
        const BuiltCommand built = shop.maker("build Device.xml Device.wav");
        ASSERT_EQ(built.status, 0) << built.text;
        for (int hold = 0; hold < 3; ++hold)
            EXPECT_EQ(shop.has("Device/Device (0.00 dB)_P" + std::to_string(hold) + ".xml"),
                      std::ranges::count(holds, hold) == 1)
                << keys << hold;
    }

    const std::string once = "<LEVELS>1</LEVELS><LENGTH>0.2</LENGTH><PAUSE>0.2</PAUSE>";
    // The second part is 18 dB softer, so the compressor lets go during it. That gives the fit
    // releases to look at, which RELEASESEARCH needs to make a difference.
    const std::string twice = once + "<SECONDLENGTH>0.6</SECONDLENGTH><SECONDOFFSET>-18</SECONDOFFSET>";
    for (const auto& [signal, key] : {std::pair(once, "ATTACKSEARCH"), std::pair(twice, "RELEASESEARCH")}) {
        shop.device(signal);
        shop.record();
        std::string fitted[2];
        for (const int searches : {0, 1}) {
            // Both fits must start from the same numbers, or the answers could differ for that
            // reason alone.
            shop.modelDocuments();
            shop.device(signal, "<FIT><" + std::string(key) + ">" + std::to_string(searches) + "</" + key +
                                    "></FIT>");
            const BuiltCommand answer =
                shop.maker("fit Device.xml Device.wav Gains.xml Attacks.xml Releases.xml");
            EXPECT_EQ(answer.status, 0) << key << answer.text;
            // Only the text from this marker on is compared. If an answer lacks it, substr()
            // throws and the test fails.
            fitted[searches] = answer.text.substr(answer.text.find("HINTMARKER"));
        }
        EXPECT_NE(fitted[0], fitted[1]) << key;
    }
}

TEST(Maker, comparesAModelWithoutChangingIt)
{
    const Workshop shop;
    shop.device(attackTone);
    shop.record();
    shop.modelDocuments();
    // One document and one of its number files, joined into a single text, so that a change in
    // either of them shows.
    const auto documents = [&] {
        return readFile(shop.folder / "Attacks.xml").value() +
               readFile(shop.folder / "Attacks0.25.csv").value();
    };
    const std::string before = documents();
    const BuiltCommand compared =
        shop.maker("compare Device.xml Device.wav Gains.xml Attacks.xml Releases.xml");
    ASSERT_EQ(compared.status, 0) << compared.text;
    EXPECT_EQ(documents(), before);
    // The simulation plays the tone through the model, so it must have as many frames as the tone.
    EXPECT_EQ(Sound::read(shop.folder / "Device simulated.wav").frames(),
              Sound::read(shop.folder / "Tone.wav").frames());
    EXPECT_TRUE(shop.has("Device aligned.wav"));
    EXPECT_FALSE(shop.has("Device fitted.wav"));
}

TEST(Maker, exportsFlatAndShortenedPrograms)
{
    const Workshop shop;
    for (const auto& [name, height] : {std::pair("Loud", 0.5), std::pair("Silent", 0.0)}) {
        Sound response{.rate = 48000, .left = std::vector<double>(4800), .right = std::vector<double>(4800)};
        // One pulse near the start in both channels, and one in the left channel at 4790 / 48000,
        // about 99.8 ms. A cut to 0.05 s thus has something to remove. With a height of 0 the
        // response is silent all through.
        response.left[10] = response.right[10] = response.left[4790] = height;
        // The files lie in the home folder, not in the resources that the commands name, so Maker
        // has to look for programs in both.
        response.write(shop.folder / ("Vorlan3/Vectors/" + std::string(name) + ".wav"));
        replaceFile(
            shop.folder / ("Vorlan3/Programs/" + std::string(name) + ".xml"),
            "<PROGRAM><NAME>" + std::string(name) +
                "</NAME><H1><ELEMENT><VECTOR><COMMON><OT1><LENGTH>100000</LENGTH></OT1></COMMON><ELEMENT>"
                "<FILENAME>" +
                name + ".wav</FILENAME></ELEMENT></VECTOR></ELEMENT></H1></PROGRAM>");
    }
    const std::string setup = "\"$built/Resources\"";
    struct Case {
        std::string arguments, reason;
    };
    for (const auto& [arguments, reason] : {
             Case{"flatten " + setup + " Silent Out 1000 48000", "NOTHING HEARD"},
             Case{"flatten " + setup + " Loud Out 1000 0", "0 is no number"},
             Case{"flatten " + setup + " Loud Out 30000 48000", "30000 is no number"},
             Case{"flatten " + setup + " Loud Out 1000 48000 gain", "gain isn't \"gains\""},
             Case{"cut " + setup + " Loud Out -1", "-1 is no number"},
             Case{"cut " + setup + " Loud Out half", "half is no number"},
             Case{"cut " + setup + " None Out 1", "no program None"},
             Case{"export " + setup + " Loud output", "NOT SAVED"},
         }) {
        const BuiltCommand answer = shop.maker(arguments);
        EXPECT_NE(answer.status, 0) << arguments;
        EXPECT_THAT(answer.text, HasSubstr(reason));
        // A command that fails must not leave a folder behind, not even an empty one. The cases
        // share one Workshop, so a folder left by one would also fail those after it.
        EXPECT_FALSE(shop.has("Out")) << arguments;
    }

    const std::string flatten = "flatten " + setup + " Loud Flat 1000 48000", result = "Loud is in Flat\n";
    EXPECT_EQ(shop.maker(flatten).text, result);
    const std::string listed = shop.maker(flatten + " gains").text;
    // The list of gains comes before the usual last line and doesn't replace it.
    EXPECT_TRUE(listed.starts_with("A(0) FREQ(0)") && listed.ends_with("\n" + result)) << listed;

    // 0.05 s are 2400 frames at the response's own 48000 Hz. The optional last argument sets
    // another rate, and at 24000 Hz the same time takes 1200 frames.
    for (const auto& [rate, frames] : {std::pair("", 2400), std::pair(" 24000", 1200)}) {
        const BuiltCommand answer = shop.maker("cut " + setup + " Loud Out 0.05" + rate);
        ASSERT_EQ(answer.status, 0) << answer.text;
        // The shortened response is packed into an archive, so it is opened through a file system
        // that has loaded this archive, by its name inside it.
        const auto archive = std::make_shared<CoreFsys>(std::make_shared<CorePool>());
        archive->loada(shop.folder / "Out/Vectors/Loud.v2v");
        CoreWvfr wave(archive);
        ASSERT_TRUE(wave.open_("Vectors/Loud.wav", false));
        EXPECT_EQ(wave.getdr(true), frames);
    }
}

// A maker's program plays in place of the engine's own one of the same name, and a message says so.
TEST(Maker, anExportPlaysInPlaceOfAShippedProgram)
{
    const Workshop shop;
    // The target is relative to the home folder, so the cut program lands in Vorlan3, where a
    // maker's own programs lie, under the name of a shipped one.
    ASSERT_EQ(shop.maker("cut \"$built/Resources\" Plate Vorlan3 0.1").status, 0);
    const std::string decay = shop.maker("decay \"$built/Resources\" Plate").text;
    // The number behind " in " is in milliseconds. The program was cut to 0.1 s, so a decay of at
    // most 100 shows that the cut one was measured.
    EXPECT_LE(std::stod(decay.substr(decay.find(" in ") + 4)), 100) << decay;

    // The result is dropped on purpose: the call takes away older messages, so that those read
    // below come from the Renderer.
    recentErrors();
    Renderer renderer(RESOURCES, 48000);
    std::string said;
    for (const CoreAnsx& line : recentErrors())
        said += line.str() + "\n";
    EXPECT_THAT(said, HasSubstr("Plate.v2p plays in place of"));
}

// People name the installed plug-in, as they do for Render, or the folder in it that has the data.
TEST(Maker, findsProgramsInThePlugInOrItsDataFolder)
{
    const Workshop shop;
    // cp -rs copies folders but makes symbolic links to the files. Renaming or removing one of
    // them later thus leaves the built resources as they are.
    const BuiltCommand installed(
        shop.folder, "mkdir -p My.vst/Contents && cp -rs \"$built/Resources\" My.vst/Contents && "
                     "mv My.vst/Contents/Resources/VORLAN2.XML My.vst/Contents/Resources/Vorlan3.xml");
    ASSERT_EQ(installed.status, 0) << installed.text;
    // The data folder itself, the plug-in with and without a slash at the end, and the folder
    // inside it must all lead to the same program.
    for (const char* place : {"\"$built/Resources\"", "My.vst", "My.vst/", "My.vst/Contents/Resources"})
        EXPECT_THAT(shop.maker("decay " + std::string(place) + " Plate").text, HasSubstr("falls by 60 dB"))
            << place;
    EXPECT_THAT(shop.maker("decay None.vst Plate").text, HasSubstr("None.vst"));
    // Now the plug-in is found but its main file isn't, so the message must name that file and not
    // the plug-in.
    std::filesystem::remove(shop.folder / "My.vst/Contents/Resources/Vorlan3.xml");
    EXPECT_THAT(shop.maker("decay My.vst Plate").text, HasSubstr("Vorlan3.xml: there is no such file"));
}

TEST(Maker, saysWhatAModelLacks)
{
    const Workshop shop;
    std::string rom = "<DLSETUP><DLFFTSIZE>50000</DLFFTSIZE><DLTIMEPX>4</DLTIMEPX><DLFREQPX>12</DLFREQPX>"
                      "<DLCHINPX>1</DLCHINPX><DLBASE>Code.bin</DLBASE><DLTEMPLATE>Controls.xml</DLTEMPLATE>"
                      "<SETUP><PROGRAM><ORIGINALFILENAME>Warm.dat</ORIGINALFILENAME></PROGRAM></SETUP>"
                      "</DLSETUP>";
    replaceFile(shop.folder / "ROM.XML", rom);
    EXPECT_THAT(shop.maker("features ROM.XML 1.v2k 1.raw").text, HasSubstr("DLFREQPX of 24"));
    // The first "12" in the text is the value of DLFREQPX. With 24 there the setup is accepted,
    // and the next thing that is wrong is the missing 1.v2k.
    rom.replace(rom.find("12"), 2, "24");
    replaceFile(shop.folder / "ROM.XML", rom);
    EXPECT_THAT(shop.maker("features ROM.XML 1.v2k 1.raw").text, HasSubstr("1.v2k can't be read"));

    // The order is that in which pack finds something missing. The setup's DLBASE is Code.bin, but
    // the file asked for is Codemacx64.bin, with the platform in its name.
    const std::vector<std::string> files = {"ROM.XML", "Codemacx64.bin", "Controls.xml", "Warm.dat"};
    std::string packed;
    for (const std::string& file : files) {
        // ROM.XML already exists with its real content and must not be overwritten, so the first
        // round only adds it to the list. Each later round packs what is there, expects the next
        // file to be missed, and then supplies it.
        if (!packed.empty()) {
            EXPECT_THAT(shop.maker("pack Models.v2k" + packed).text, HasSubstr("needs " + file));
            replaceFile(shop.folder / file, "content");
        }
        packed += " " + file;
    }
    // None of the failed attempts may leave an incomplete archive.
    EXPECT_FALSE(shop.has("Models.v2k"));
    EXPECT_EQ(shop.maker("pack Models.v2k" + packed).status, 0);
    EXPECT_TRUE(shop.has("Models.v2k"));
}
