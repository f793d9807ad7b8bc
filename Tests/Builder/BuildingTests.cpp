/*
 * Builds models from simulated recordings and checks the documents, the collected time files and
 * the report. A workshop generates the test signal, applies the gain of an imaginary device and
 * writes the result as a WAV file, which the builder then measures. So a recording has to exist
 * before a build, and both need the same tone settings. The gains are exponential curves with
 * known time constants, from which the expected times follow. Some tests build several times in
 * one workshop, where files and collected items remain but the report starts anew.
 */
#include "CoreButl.h"
#include "CoreEnvu.h"
#include "CoreHdco.h"
#include "CoreWavs.h"
#include "CoreWvfr.h"
#include "CoreXml_.h"
#include "Files.h"
#include "ReferenceSound.h"
#include "TemporaryFolder.h"

#include <cstring>
#include <functional>
#include <gmock/gmock.h>
#include <map>

namespace {

using CoreEnlc = CoreEnvu::CoreEnlc;
using testing::ElementsAre;
using testing::HasSubstr;

// Keeps what the builder hands over in memory, by name, so that tests can look at it without
// reading files. A second item of the same name replaces the first.
struct Times : DataCollector {
    void addit(const CoreAnsx& name, long length, const char* data) override
    {
        // The length is needed, as the curves are binary data that can contain zero bytes.
        items[name.str()] = std::string(data, length);
    }
    std::map<std::string, std::string> items;
};

// Gain of a simulated device, as a function of the seconds since a burst of the tone began.
using Gain = std::function<double(double seconds)>;
double steady(double)
{
    return 1;
}
double falling(double seconds)
{
    // Starts at 1 and approaches 0.25, about -12 dB, with a time constant of 20 ms.
    return 0.25 + 0.75 * std::exp(-seconds / 0.02);
}
double rising(double seconds)
{
    // Starts at 0.25 and returns to 1 with a time constant of 50 ms.
    return 1 - 0.75 * std::exp(-seconds / 0.05);
}

// The device, the builder and the results of one test, in a temporary folder of its own. Tests
// change `latency` before they record, and `measured` before they build.
struct Workshop {
    // Writes the recording of a device whose gain is `first` during the first burst of each step of the test
    // signal, and `second` after that burst.
    void record(const CoreEnlc& tone, const Gain& first, const Gain& second = steady)
    {
        CoreArry<double> signal;
        CoreEnvu::ctnmn(signal, tone);
        const int step = tone.stepSamples();
        for (int i = 0; i < std::ssize(signal); ++i) {
            // With a list of hold times, the steps take their first burst's length from it in
            // turn: of two hold times, step 3 uses the one at index 1. An empty list falls back to
            // the tone's length.
            const int series = tone.holdseries && !tone.holdtimes.empty();
            const double hold = series ? tone.holdtimes[i / step % tone.holdtimes.size()] : tone.tonelength;
            // The time counts from the end of the pause that opens a step, so it is negative
            // during the pause.
            const double seconds = (i % step - tone.samples(tone.pause)) / double(tone.rate);
            // The second gain gets the time since the first burst ended, so its curve starts at
            // zero there.
            signal[i] *= seconds < hold ? first(seconds) : second(seconds - hold);
        }
        // Simulates the latency: the signal ends in silence, so this silence can move to the front.
        std::rotate(signal.begin(), signal.end() - latency, signal.end());
        // Both channels get the same signal. The file's name has to match the one in `measured`.
        CoreWvfw::exprt(folder / "device.wav", 2, tone.rate, signal.size(), signal.data(), signal.data(),
                        true);
    }
    void build(const CoreEnlc& tone, const CoreEnvu::CoreDclc& how = {})
    {
        // The builder appends to the text, so a report of an earlier build would mix with the new
        // one.
        text = "";
        builder.bldmn(measured, tone, how, text);
    }
    // Returns one field of each element in a model's document, in the order of the file.
    std::vector<std::string> elements(const std::string& model, const char* value = "WEIGHT")
    {
        CoreXml_ document;
        // Distinguishes a document that can't be read from one without elements.
        if (!document.getff(folder / model))
            return {"missing"};
        std::vector<std::string> values;
        for (const CoreNode& element : document.getrt()->getcd("VECTOR")->getcn())
            if (element.gettx() == "ELEMENT")
                values.push_back(element.getls(value).str());
        return values;
    }
    std::vector<std::string> values() const    // returns the values that the report lists
    {
        std::vector<std::string> found;
        const std::string report = text.str();
        // The text from behind the six characters of "Value " to the end of the line is one entry,
        // such as "(0.00 dB) = 0.053000 s".
        for (size_t i = report.find("Value "); i != report.npos; i = report.find("Value ", i + 1))
            found.push_back(report.substr(i + 6, report.find('\n', i) - i - 6));
        return found;
    }

    int latency = 0;
    TemporaryFolder folder;
    // The order of these members matters: the files need the folder, and the builder needs the
    // files. They are destroyed in reverse, so the folder goes after its users.
    const CoreSptr<CoreFsys> files = std::make_shared<CoreFsys>(std::make_shared<CorePool>(), folder / "");
    const CoreEnvu builder{files->getpl(), files};
    const CoreSptr<Times> times = std::make_shared<Times>();
    // The settings that the tests share. The MINVALUE of the template has to turn up in the
    // finished model.
    CoreEnvu::Measurement measured{.measurement = "device.wav",
                                   .modelFile = "models/Leveler.xml",
                                   .modelTemplate =
                                       "<VECTOR><COMMON><MINVALUE>-60</MINVALUE></COMMON></VECTOR>",
                                   .collector = times,
                                   .keyOffset = CoreButl::dCsortscale};
    CoreAnsx text;
};

// Levels from 0 to -40 dB in steps of 10 dB. At 1000 Hz, a period of the tone is 1 ms or 48
// samples.
const CoreEnlc attacks{.tonetype = CoreEnvu::sine,
                       .rate = 48000,
                       .period = 1000,
                       .tonelength = 0.5,
                       .pause = 0.1,
                       .levels = 5,
                       .levelstep = 10};

// At 250 Hz, a period is 4 ms or 384 samples. Without a list of hold times, the first burst lasts
// `tonelength`.
const CoreEnlc shortTones{.tonetype = CoreEnvu::sine,
                          .rate = 96000,
                          .period = 250,
                          .tonelength = 0.3,
                          .pause = 0.05,
                          .levels = 5,
                          .levelstep = 10,
                          .holdseries = true};

}

TEST(Building, measuresTheAttackTimeOfEachLevel)
{
    Workshop workshop;
    workshop.record(attacks, falling);
    workshop.build(attacks);

    // The times are whole periods of the tone, here 53 of 1 ms. The two quietest levels yield no
    // measurement and get a single period.
    EXPECT_THAT(workshop.values(),
                ElementsAre("(0.00 dB) = 0.053000 s", "(-10.00 dB) = 0.053000 s", "(-20.00 dB) = 0.053000 s",
                            "(-30.00 dB) = 0.001000 s", "(-40.00 dB) = 0.001000 s"));
    EXPECT_THAT(workshop.elements("Leveler/device.xml"), ElementsAre("0.0", "-10", "-20", "-30", "-40"));
    EXPECT_THAT(workshop.elements("Leveler/device.xml", "FILENAME"),
                testing::Contains("device (-20.00 dB).csv"));
    EXPECT_THAT(*readFile(workshop.folder / "Leveler/device.xml"), HasSubstr("<MINVALUE> -60 </MINVALUE>"));

    const auto& items = workshop.times->items;
    // A time and a curve for each of the five levels.
    EXPECT_EQ(items.size(), 10u);
    // The collected names contain a backslash, although the files lie in a real subfolder.
    EXPECT_EQ(items.at("Leveler\\device (0.00 dB).csv"), "0.0530000000000000;\n");
    // A header of 44 bytes, and 54 floats for the periods 0 to 53.
    EXPECT_EQ(items.at("Leveler\\device (0.00 dB).v2k").size(), 44 + 54 * 4u);
    const std::string& unmeasured = items.at("Leveler\\device (-40.00 dB).v2k");
    float curve[2];
    // Copies the bytes, as the string's data needn't be aligned for floats.
    std::memcpy(curve, unmeasured.data() + 44, sizeof curve);
    EXPECT_EQ(unmeasured.size(), 44 + sizeof curve);
    // A level without a measurement gets a curve of just two values, the first of which is its
    // time.
    EXPECT_EQ(std::vector(curve, curve + 2), (std::vector{0.001f, 1.0f}));
}

TEST(Building, measuresTheReleaseTimeInTheSecondBurst)
{
    CoreEnlc releases = attacks;
    releases.release = true;
    // These are 500.5 periods, so the second burst begins in the middle of one.
    releases.tonelength = 0.5005;
    releases.secondlength = 0.5;
    releases.secondoffset = -6;
    releases.levels = 3;
    releases.kscale = true;
    // Latency in samples, which shifts the level changes within the tone's period.
    for (const int latency : {0, 43}) {
        Workshop workshop;
        workshop.latency = latency;
        workshop.measured.dryRun = true;
        // The gain stays at 1 in the first burst, so that only the second one holds a transition.
        workshop.record(releases, steady, rising);
        workshop.build(releases);

        // With `kscale`, times are in thousands of seconds, so this is 0.081 s.
        EXPECT_THAT(workshop.values(),
                    testing::AllOf(testing::SizeIs(3), testing::Each(HasSubstr(" = 0.000081 s"))));
        EXPECT_EQ(workshop.elements("Leveler/device.xml").size(), 3u)
            << "a dry run still writes the document";
        // The dry run collects nothing here.
        EXPECT_TRUE(workshop.times->items.empty());
    }
}

// The exception's text names the reason, and an older model stays unchanged.
TEST(Building, saysWhyThereIsNoModel)
{
    CoreEnlc tooShort = attacks, single = attacks, silent = attacks, silentSeries = shortTones;
    tooShort.tonelength = 0.009;    // fewer than ten periods of the tone
    single.levels = 1;
    silent.startlevel = silentSeries.startlevel = -100;
    const struct {
        CoreEnlc tone;
        const char* reason;
    } cases[] = {{tooShort, "NOTHING MEASURED device.wav"},
                 {silent, "NOTHING MEASURED device.wav"},
                 {silentSeries, "NOTHING MEASURED device.wav"},
                 {single, "ONLY ONE LEVEL device.wav"}};
    // The builder reports failures by throwing a text. The word "none" makes the comparison fail
    // if a build succeeds against expectation.
    const auto reasonFor = [](Workshop& workshop, const CoreEnlc& tone) {
        try {
            workshop.build(tone);
        } catch (const CoreAnsx& reason) {
            return reason;
        }
        return CoreAnsx("none");
    };
    for (const auto& [tone, reason] : cases) {
        Workshop workshop;
        std::filesystem::create_directory(workshop.folder / "Leveler");
        // Written before the build, so that a failed build which touches the model would show.
        replaceFile(workshop.folder / "Leveler/device.xml", "older");
        workshop.record(tone, falling);
        EXPECT_EQ(reasonFor(workshop, tone), reason);
        EXPECT_EQ(readFile(workshop.folder / "Leveler/device.xml"), "older");
    }
    // Covers both ways of measuring, with and without a hold series.
    for (const CoreEnlc& tone : {attacks, shortTones}) {
        Workshop workshop;
        // Nothing is recorded yet at this point, so the build has to fail while reading.
        EXPECT_EQ(reasonFor(workshop, tone), "NOT READ device.wav");
        workshop.record(tone, falling);
        replaceFile(workshop.folder / "Leveler", "a file where the model's folder should be");
        EXPECT_THAT(reasonFor(workshop, tone).str(), HasSubstr("NOT SAVED "));
    }
}

TEST(HoldSeries, measuresTheAttackOfEachLevel)
{
    CoreEnlc tones = shortTones;
    // A pause of 0.05022 s isn't a whole number of the tone's periods.
    for (const double pause : {0.05, 0.05022}) {
        Workshop workshop;
        tones.pause = pause;
        workshop.record(tones, falling);
        workshop.build(tones, {.exptype = 9});

        // Only the three loudest of the five levels get into the model.
        EXPECT_THAT(workshop.elements("Leveler/device.xml"), ElementsAre("0.0", "-10", "-20"));
        for (const char* level : {"0.00", "-10.00", "-20.00"}) {
            const std::string item = std::string("Leveler\\device (") + level + " dB).csv";
            // Without a table, the time is close to the 20 ms constant of the gain itself.
            EXPECT_NEAR(CoreAnsx(workshop.times->items[item]).ToDouble(), 0.0198, 0.0005) << item;
        }
    }
}

// With `perhold`, each level gets a model for each selected hold time. The summary names one document per
// level, which lists the models of its level and of all earlier levels.
TEST(HoldSeries, givesEachHoldTimeAModel)
{
    Workshop workshop;
    CoreEnlc releases = shortTones;
    releases.release = true;
    releases.levels = 2;
    releases.tonelength = 0.1;
    releases.secondlength = 0.3;
    releases.secondoffset = -6;
    releases.kscale = true;
    // The list needs its size before the elements can be set.
    releases.holdtimes.init_(2);
    releases.holdtimes[0] = 0.05;
    releases.holdtimes[1] = 0.1;
    // The first and the last hold time are both 1, which selects only the second of the two, 0.1
    // s. Its index returns in the file names as "_P1".
    CoreEnvu::CoreDclc how{
        .exptype = 0, .splitmode = true, .segments = 6, .perhold = true, .firsthold = 1, .lasthold = 1};
    workshop.record(releases, steady, [](double seconds) { return 1 - 0.75 * std::exp(-seconds / 0.02); });

    workshop.measured.dryRun = true;
    workshop.build(releases, how);
    // Unlike the dry run without a hold series, this one does collect items, but writes no
    // document.
    EXPECT_FALSE(workshop.times->items.empty());
    EXPECT_THAT(workshop.elements("Leveler/device.xml"), ElementsAre("missing"));

    CoreEnvu::CoreUmtc match;
    workshop.measured.dryRun = false;
    workshop.measured.match = &match;
    workshop.build(releases, how);
    EXPECT_THAT(workshop.elements("Leveler/device.xml", "FILENAME"),
                ElementsAre("device (0.00 dB).xml", "device (-10.00 dB).xml"));
    EXPECT_THAT(workshop.elements("Leveler/device (-10.00 dB).xml", "FILENAME"),
                ElementsAre("device (0.00 dB)_P1.xml", "device (-10.00 dB)_P1.xml"));
    // The weight is the hold time of 0.1 s, in thousands of seconds.
    EXPECT_THAT(workshop.elements("Leveler/device (0.00 dB).xml"), ElementsAre("0.0001"));
    EXPECT_EQ(workshop.elements("Leveler/device (0.00 dB)_P1.xml").size(), 5u);
    EXPECT_THAT(workshop.text.str(), HasSubstr(" 0.000020\nElapsed: ")) << "the check knows the times";
    EXPECT_EQ(match.pairs[true][0].measurement, workshop.folder / "device.wav");
    // The document of the last level is the one that lists the models of both levels.
    EXPECT_EQ(match.pairs[true][0].model, workshop.folder / "Leveler\\device (-10.00 dB).xml");
    // Of the two hold times, the selected one remains.
    EXPECT_EQ(match.settings.holdtimes.size(), 1u);

    workshop.measured.firstModel = 1;    // builds no model, as the only one has the index 0
    workshop.measured.lastModel = 2;
    workshop.build(releases, how);
    // AnsiPos counts from 1, so 0 means that the report doesn't contain the word.
    EXPECT_EQ(workshop.text.AnsiPos("Time"), 0);
}

TEST(HoldSeries, looksValuesUpInATable)
{
    CoreList<CoreEnvu::SORTEDLOC> table;
    const auto add = [&](double x, double y) {
        // The list is sorted by this key, so the lookups below have to pass the same scale.
        auto* point = table.bnset(CoreButl::order(x, CoreButl::dCsortscale));
        point->x = x;
        point->y = y;
    };
    add(24, 0);
    // With a single point, its value holds everywhere.
    EXPECT_EQ(CoreEnvu::decmp(table, -100, CoreButl::dCsortscale), 0);
    add(-24, 1);
    // Between the points the value is interpolated: -12 lies a quarter of the way from -24 to 24,
    // which gives 0.75. Beyond the ends, the value of the last point holds.
    for (const auto& [x, y] : {std::pair(-30.0, 1.0), {-24, 1}, {-12, 0.75}, {0, 0.5}, {24, 0}, {30, 0}})
        EXPECT_DOUBLE_EQ(CoreEnvu::decmp(table, x, CoreButl::dCsortscale), y) << x;

    // The device's gain falls by 12 dB in all, and by 63 % of these decibels within 30 ms.
    for (const double pause : {0.05, 0.05022}) {
        CoreEnlc tones = shortTones;
        tones.pause = pause;
        tones.levelstep = 20;
        Workshop workshop;
        workshop.record(tones, falling);
        workshop.measured.table = &table;
        workshop.build(tones, {.exptype = 9});
        // After 30 ms the gain is 0.25 + 0.75 * exp(-1.5) = 0.417 or -7.6 dB, which is 63 % of -12
        // dB. The table is linear in decibels, so the time is longer than the 20 ms without it.
        for (const char* item : {"Leveler\\device (0.00 dB).csv", "Leveler\\device (-20.00 dB).csv"})
            EXPECT_NEAR(CoreAnsx(workshop.times->items[item]).ToDouble(), 0.030, 0.001) << item;
    }
}

TEST(HoldSeries, findsNoTimeWithoutATransition)
{
    CoreEnlc tooShort = shortTones;
    // Just five periods of the tone.
    tooShort.tonelength = 0.02;
    CoreEnlc heldToTheEnd = shortTones;
    heldToTheEnd.release = true;
    heldToTheEnd.secondlength = 0.3;
    heldToTheEnd.holdtimes.init_(1);
    // As long as both bursts together, so nothing remains for a release.
    heldToTheEnd.holdtimes[0] = 0.6;
    CoreEnlc silent = shortTones;
    silent.startlevel = -100;
    CoreList<CoreEnvu::SORTEDLOC> flat;    // a table that gives the same level for all gains
    flat.bnset(CoreButl::order(0, 0))->y = 0.5;

    const struct {
        CoreEnlc tone;
        CoreList<CoreEnvu::SORTEDLOC>* table;
    } cases[] = {{tooShort, nullptr}, {heldToTheEnd, nullptr}, {silent, nullptr}, {shortTones, &flat}};
    for (const auto& [tone, table] : cases)
        for (const bool splitMode : {false, true}) {
            Workshop workshop;
            workshop.measured.table = table;
            workshop.record(tone, falling);
            EXPECT_THROW(workshop.build(tone, {.exptype = 0, .splitmode = splitMode, .segments = 5}),
                         CoreAnsx);
            // The report must not list a time before the exception, either.
            EXPECT_THAT(workshop.values(), ElementsAre()) << "case " << &tone - &cases[0].tone;
        }
}

TEST(HoldSeries, splitsAnAttackIntoSegments)
{
    Workshop workshop;
    workshop.record(shortTones, falling);
    workshop.build(shortTones, {.exptype = 0, .splitmode = true, .segments = 5});
    EXPECT_THAT(workshop.elements("Leveler/device.xml", "FILENAME"),
                testing::Contains("device (-20.00 dB).xml"));
    EXPECT_EQ(workshop.elements("Leveler/device (-20.00 dB).xml").size(), 5u);
    const CoreAnsx time = workshop.times->items.at("Leveler\\device (-20.00 dB)_P0_S2.csv");
    // Any stretch of an exponential curve has the time constant of the whole, so a single segment
    // has to give the 20 ms, too.
    EXPECT_NEAR(time.ToDouble(), 0.02, 0.001);
}
