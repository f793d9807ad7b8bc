#include "AllocationCount.h"
#include "CorePrcsBypass.h"
#include "CorePrcsWorker.h"
#include "ProgramRig.h"

#include <gtest/gtest.h>

#include <cmath>
#include <thread>

namespace {

// A processor whose program is a gain.
class GainProcessor : public CorePrcs {
public:
    explicit GainProcessor(const char* keys = "", const char* decibels = "0", const char* more = "")
        : CorePrcs({.pool = std::make_shared<CorePool>(), .blink = std::make_shared<CoreBlnk>()},
                   {.folder = "/nowhere/",
                    .text = CoreAnsx("<MASTER><FORCEOFFSET>0.0</FORCEOFFSET>") + keys + "</MASTER>"})
    {
        const Detour detour(*this);
        CoreXml_ document;
        program->load_(document.getfc(CoreAnsx("<PROGRAM><GAININ>0.0</GAININ><GAINOUT>0.0</GAINOUT><A1>"
                                               "<CONTROL><GAINPADFACTOR>") +
                                      decibels + "</GAINPADFACTOR></CONTROL></A1>" + more + "</PROGRAM>"),
                       {});
        programPath.road.settle(*program);
        worker->fitQuantum();
        adjrt(detour, setup.programRate);
        boot.pending = false;
    }
    long delay() const { return bypass->path.delay; }
    long fading() const { return bypass->fading(); }
    bool overloaded() const { return overload.happened; }
    long period() const { return programRate.periods().program; }    // samples between two updates
    std::unique_lock<CoreSmph> hang() { return std::unique_lock(processingLock); }
    void change() { const Detour detour(*this); }
};

HostStream::Samples click(long length, long place = 0)
{
    HostStream::Samples signal(length);
    signal[place] = 1;
    return signal;
}

}

TEST(Audio, aClickHasTheSameLatencyWithAndWithoutBypass)
{
    struct Case {
        const char* keys;
        long delay;
    };
    constexpr const char* worker = "<THREADS>2</THREADS><AUTOTHREAD>0.0</AUTOTHREAD>"
                                   "<THREADSMINDIM>0.0</THREADSMINDIM>";
    for (const Case& layout :
         {Case{"", 8324}, Case{"<THREADS>2</THREADS>", 16516}, Case{worker, 16516},
          Case{"<FORCEOFFSET>-1</FORCEOFFSET>", 8324}, Case{"<FORCEOFFSET>2000</FORCEOFFSET>", 8412},
          Case{"<ZEROLATENCY>1</ZEROLATENCY>", 0}, Case{"<WORKBUFFER>1024</WORKBUFFER>", 8324}})
        for (const long blockFrames : {1, 64, 1000, 8192, 9000})
            for (const bool bypassed : {true, false}) {
                SCOPED_TRACE(testing::Message()
                             << layout.keys << blockFrames << (bypassed ? " past" : " through"));
                GainProcessor processor(layout.keys, "-6.0206");
                if (!bypassed)
                    processor.smpby(false, false, false);

                const long length = layout.delay + 10000;
                auto expected = click(length, 100 + layout.delay);
                expected[100 + layout.delay] = bypassed ? 1 : 0.5;
                for (const auto& channel : HostStream{processor, blockFrames}.play(click(length, 100)))
                    for (size_t i = 0; i < channel.size(); ++i)
                        ASSERT_NEAR(channel[i], expected[i], 1e-6) << i;
            }
}

TEST(Audio, gainsDrySoundFeedbackAndCeilingAreApplied)
{
    struct Case {
        const char* program;
        const char* setup;
        HostStream::Samples input, expected;
        bool overloaded = false;
    };
    constexpr double ceiling = 1.9952623;
    constexpr const char* twice =
        "<MIX1>-0.99993889735</MIX1><GAINPADINTRIMSOURCE>MIX1</GAINPADINTRIMSOURCE>";
    const std::vector<Case> cases = {
        {"", "", {1, -0.5, 0.25}, {0.5, -0.25, 0.125}},
        {"<GAINPADIN>-6.0206</GAINPADIN><GAINPADOUT>6.0206</GAINPADOUT>", "", {1, 0.5}, {0.5, 0.25}},
        {"<DISABLE>1</DISABLE>", "", {1, 0.5}, {0, 0}},
        {"<GAINDRYFACTOR>0.0</GAINDRYFACTOR><GAINDRYSOURCE>ON</GAINDRYSOURCE>", "", {0.5, 0.1}, {0.75, 0.15}},
        {"<GAINDRYFACTOR>0.0</GAINDRYFACTOR>", "", {0.5, 0.1}, {0.75, 0.15}},    // no source: full strength
        {"<GAINDRYFACTOR>0.0</GAINDRYFACTOR><GAINDRYSOURCE>0.0</GAINDRYSOURCE>", "", {0.5, 0.1}, {0.5, 0.1}},
        {"<GAINDRYFACTOR>0.0</GAINDRYFACTOR><GAINDRYSOURCE>OFF</GAINDRYSOURCE>",
         "",
         {0.5, 0.1},
         {0.25, 0.05}},
        {"<GAINDRYFACTOR>-6.0206</GAINDRYFACTOR><GAINDRYSOURCE>ON</GAINDRYSOURCE>"
         "<GAINDRYCOMPENSATION>1</GAINDRYCOMPENSATION>",
         "",
         {1, 0.5},
         {0.75, 0.375}},
        {"<FEEDBACKFACTOR>50</FEEDBACKFACTOR>", "", {1, 0, 0}, {0.5, -0.125, 0.03125}},
        {"<DELAYER><DELAY>46</DELAY></DELAYER>", "", {1, 0.5, 0, 0}, {0, 0, 0.5, 0.25}},
        {twice, "", {0.5, 0.25}, {0.5, 0.25}},    // an input trim of 2, which makes up for the program's gain
        {twice, "<GAINPADINTRIMSYNC>1</GAINPADINTRIMSYNC>", {0.5, 0.25}, {0.5, 0.25}},
        {"<MIX1>-0.99993889735</MIX1><GAINPADOUTTRIMSOURCE>MIX1</GAINPADOUTTRIMSOURCE>", "", {1}, {0.25}},
        // Output above 1 is reported as an overload. Samples above the ceiling (here 6 dB) are clipped to it.
        {"", "<PROTECTIONDB>6</PROTECTIONDB>", {1.9}, {0.95}},
        {"", "<PROTECTIONDB>6</PROTECTIONDB>", {3}, {1.5}, true},
        {"", "<PROTECTIONDB>6</PROTECTIONDB>", {2, 6, -6}, {1, ceiling, -ceiling}, true},
        {"", "", {NAN, INFINITY, 1}, {0, 0, 0.5}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(testing::Message() << c.program << c.setup);
        GainProcessor processor(c.setup, "-6.0206", c.program);
        processor.smpby(false, false, false);
        HostStream::Samples signal(processor.delay() + c.input.size());
        std::ranges::copy(c.input, signal.begin());
        for (const auto& channel : HostStream{processor}.play(signal))
            for (size_t i = 0; i < c.expected.size(); ++i)
                EXPECT_NEAR(channel[processor.delay() + i], c.expected[i], 1e-6) << i;
        EXPECT_EQ(processor.overloaded(), c.overloaded);
    }
}

TEST(Audio, theDrySoundFollowsItsSourceAtOnce)
{
    GainProcessor processor("", "-6.0206",
                            "<GAINDRYFACTOR>0.0</GAINDRYFACTOR><GAINDRYSOURCE>OFF</GAINDRYSOURCE>");
    processor.smpby(false, false, false);
    for (const auto& [name, heard] : std::map<const char*, double>{{"ON", 0.75}, {"OFF", 0.25}}) {
        processor.setbs(Property::drySource, name);
        const HostStream::Samples steady(10000, 0.5);
        EXPECT_NEAR(HostStream{processor}.play(steady)[0].back(), heard, 1e-6) << name;
    }
}

// An oscillator turns a steady signal up and down, ten times per second.
TEST(Audio, aMovingBlenderMakesNoSteps)
{
    for (const char* keys : {"", "<LOOKAHEAD>3000</LOOKAHEAD><PROGRAMRATE>1000</PROGRAMRATE>"}) {
        const DataFolder data;
        data.program("Tremolo", std::string(keys) +
                                    "<A1><MUTE>0.0</MUTE></A1>"
                                    "<LFO1><MINRATE>10</MINRATE><MAXRATE>10</MAXRATE></LFO1>"
                                    "<BLENDER1><A>LFO1</A><B>LFO1</B><FUN>stereo gain</FUN></BLENDER1>");
        LoadedProcessor processor(data, "<DSPBUFFER>64</DSPBUFFER><AHEADLENGTH>3000</AHEADLENGTH>");
        ASSERT_TRUE(processor.load(0));
        processor.smpby(false, false, false);
        const auto heard = HostStream{processor}.play(HostStream::Samples(44100, 0.5))[0];
        double lowest = 1, highest = 0, step = 0;
        for (size_t i = heard.size() / 2; i < heard.size(); ++i) {
            lowest = std::min(lowest, heard[i]);
            highest = std::max(highest, heard[i]);
            step = std::max(step, std::abs(heard[i] - heard[i - 1]));
        }
        EXPECT_GT(highest - lowest, 0.45) << keys;
        EXPECT_LT(step, 0.0005) << keys;
    }
}

// The blender divides the sound by its level. So loud beginnings get no louder than the soft sound before
// them, whenever they come between two updates.
TEST(Audio, aBlenderTurnsDownALoudBeginningInTime)
{
    const DataFolder data;
    data.program("Leveler", "<LOOKAHEAD>3000</LOOKAHEAD><A1><MUTE>0.0</MUTE></A1>"
                            "<EVF1><EXP>2</EXP><MINRELEASE>200000</MINRELEASE></EVF1>"
                            "<BLENDER1><A>EVF1</A><FUN>gain+</FUN></BLENDER1>"
                            "<BLENDER2><A>-0.8</A><B>-0.8</B><FUN>stereo gain</FUN></BLENDER2>");
    for (const char* rate : {"3000", "1000"})
        for (long begin = 20000; begin < 20132; begin += 33) {
            LoadedProcessor processor(data, std::string("<AHEADLENGTH>3000</AHEADLENGTH><PROGRAMRATE>") +
                                                rate + "</PROGRAMRATE>");
            ASSERT_TRUE(processor.load(0));
            processor.smpby(false, false, false);
            HostStream::Samples signal(40000, 0.01);
            std::fill(signal.begin() + begin, signal.end(), 0.5);
            const auto heard = HostStream{processor}.play(signal)[0];
            EXPECT_NEAR(std::ranges::max(heard), 0.1, 0.001) << rate << ' ' << begin;
        }
}

// The program halves a steady signal. After the switch, the output is dry at first, and then the program's
// share grows from sample to sample.
TEST(Audio, aBypassSwitchFadesFromSampleToSample)
{
    GainProcessor processor("<DSPBUFFER>256</DSPBUFFER><AHEADLENGTH>0.0</AHEADLENGTH>"
                            "<FADEOUTBYPASS>48000</FADEOUTBYPASS>",    // a fade of 2048 samples
                            "-6.0206");
    HostStream host{processor, 100};
    host.play(HostStream::Samples(1000, 1.0));
    processor.smpby(false, true, false);
    EXPECT_EQ(processor.fading(), 2048);
    const auto heard = host.play(HostStream::Samples(2100, 1.0))[0];
    for (const auto& [frame, share] :
         {std::pair(0, 0.0), {768, 0.0}, {769, 1.0 / 1279}, {1407, 639.0 / 1279}, {2047, 1.0}, {2099, 1.0}})
        EXPECT_NEAR(heard[frame], 1 - share / 2, 1e-6) << frame;
    EXPECT_EQ(processor.fading(), 0);
}

// Controllers are bound in the setup. Without a DSPBUFFER, the whole block of the host is one part.
TEST(Audio, aMidiControllerMovesItsControlAtItsOwnFrame)
{
    const DataFolder data;
    data.program("Swell", "<MIX1>-1</MIX1><A1><CONTROL><GAINPADFACTOR>20</GAINPADFACTOR>"
                          "<GAINPADSOURCE>MIX1</GAINPADSOURCE></CONTROL></A1>");
    constexpr long block = 4096, frame = 1024, updates = 140;    // samples between two updates, at most
    const HostStream::Samples steady(8 * block, 0.1);
    for (const char* setup : {"<DSPBUFFER>64</DSPBUFFER>", ""}) {
        LoadedProcessor processor(
            data, std::string("<MIDISTSMIX1>176</MIDISTSMIX1><MIDICTRMIX1>7</MIDICTRMIX1>") + setup);
        ASSERT_TRUE(processor.load(0));
        processor.smpby(false, false, false);
        HostStream host{processor, block};
        const double before = host.play(steady)[0].back();
        processor.mdctr(frame, {.number = 7, .value = 127});
        const auto after = host.play(steady)[0];
        const auto moved =
            std::ranges::find_if(after, [=](double x) { return std::abs(x - before) > 1e-9; }) -
            after.begin();
        EXPECT_NEAR(moved - processor.delay(), frame, updates) << setup;
    }
}

// A render only gets a short fade, even if none of its blocks has gone through the program yet.
TEST(Audio, aBypassFadeIsShortInARender)
{
    GainProcessor processor("<DSPBUFFER>256</DSPBUFFER><FADEOUTBYPASS>48000</FADEOUTBYPASS>");
    HostStream{processor, 100, true, HostBlock::offline}.play(HostStream::Samples(1000, 1.0));
    processor.smpby(false, true, false);
    EXPECT_LT(processor.fading(), 1500);
}

TEST(Audio, floatsDoublesAndMonoPlayAndCanBeAddedToTheOutput)
{
    for (const bool bypassed : {true, false}) {
        SCOPED_TRACE(bypassed);
        GainProcessor processor("<ZEROLATENCY>1</ZEROLATENCY>");
        if (!bypassed)
            processor.smpby(false, false, false);

        std::array<float, 3> mono{1, 2, 3}, added{10, 10, 10}, replaced = added;
        processor.prcss({.inputs = {.rows = {&mono}, .channels = 1},
                         .outputs = {.rows = {&added, &replaced}, .replacing = false},
                         .frames = 3});
        EXPECT_EQ(added, (std::array<float, 3>{11, 12, 13}));
        EXPECT_EQ(replaced, added);

        std::array<double, 2> left{0.25, 1e-301}, right{0.5, 0.75};    // input and output share their rows
        processor.prcss({.inputs = {.rows = {&left, &right}, .doubles = true},
                         .outputs = {.rows = {&left, &right}, .doubles = true},
                         .frames = 2});
        EXPECT_EQ(left, (std::array{0.25, 0.0}));
        EXPECT_EQ(right, (std::array{0.5, 0.75}));
    }
}

TEST(Audio, rendersUpdateTheProgramMoreOftenWhileTheyLast)
{
    GainProcessor processor("<EXPORTAUDIOQUALITY>4</EXPORTAUDIOQUALITY>");
    processor.smpby(false, false, false);
    for (const auto& [level, period] : {std::pair(0, 132), {HostBlock::offline, 33}, {0, 132}, {2, 132}}) {
        HostStream{processor, 512, true, static_cast<short>(level)}.play(HostStream::Samples(2000));
        EXPECT_EQ(processor.period(), period) << level;
    }
}

TEST(Audio, theAudioThreadAllocatesNoMemory)
{
    for (const char* keys : {"", "<THREADS>1</THREADS>"}) {
        GainProcessor processor(keys, "0",
                                "<CLIPPER><FUN>x</FUN></CLIPPER><DELAYER><DELAY>1000</DELAY></DELAYER>");
        std::vector<float> samples(1000);
        HostBlock block{.inputs = {.rows = {samples.data(), samples.data()}},
                        .outputs = {.rows = {samples.data(), samples.data()}},
                        .frames = 1000};
        const auto run = [&] {
            const long before = allocationCount;
            for (int i = 0; i < 100; ++i) {
                block.level = i > 50 ? HostBlock::offline : 0;
                processor.prcss(block);
            }
            EXPECT_EQ(allocationCount - before, 0);
        };
        run();
        processor.smpby(false, true, false);
        run();
    }
}

TEST(Audio, convolvingAllocatesNoMemory)
{
    DataFolder data;
    data.wave("click", click(5000));
    const std::string sections = DataFolder::section(1, "click") + DataFolder::section(2, "click");
    data.program("Sections", sections);
    data.program("Smooth", sections + "<SMOOTH>1</SMOOTH>");
    data.program("Hybrid", sections + "<FORCEHYBRID>1</FORCEHYBRID>");
    for (const char* algorithm : {"3", "11", "20"})
        for (const int slot : {0, 1, 2}) {
            LoadedProcessor processor(data, std::string("<HDIM>2</HDIM><OTIMED>") + algorithm + "</OTIMED>");
            ASSERT_TRUE(processor.load(slot));
            processor.smpby(false, false, false);
            std::vector<float> samples(1000);
            const long before = allocationCount;
            for (int i = 0; i < 50; ++i)
                processor.prcss({.inputs = {.rows = {samples.data(), samples.data()}},
                                 .outputs = {.rows = {samples.data(), samples.data()}},
                                 .frames = 1000});
            EXPECT_EQ(allocationCount - before, 0) << algorithm << " " << slot;
        }
}

// The host waits only once for a worker that hangs: half a second with this latency. After that, the
// processor puts out silence without waiting. The sound from before must not return from the ring buffer.
TEST(AudioThreads, aLateWorkerSilencesTheProcessorUntilItIsBack)
{
    GainProcessor processor("<THREADS>1</THREADS><DSPBUFFER>64</DSPBUFFER>");
    processor.smpby(false, false, false);
    HostStream host{processor, 64};
    const HostStream::Samples before(100'000, 1.0), signal(100'000, 0.5);    // longer than the ring buffer
    EXPECT_EQ(host.play(before)[0].back(), 1);
    {
        const auto hanging = processor.hang();
        const auto start = std::chrono::steady_clock::now();
        EXPECT_EQ(host.play(signal)[0].back(), 0);
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(8));
    }
    const HostStream::Samples heard = host.play(signal)[0];
    EXPECT_EQ(std::ranges::max(heard), 0.5);
    EXPECT_EQ(heard.back(), 0.5);
}

// The program doesn't change the sound. So the output must be the same with the program, with the bypass, and
// during a fade between them.
TEST(AudioThreads, theSoundGoesOnWhileTheBypassIsSwitched)
{
    for (const char* keys :
         {"", "<THREADS>2</THREADS><AUTOTHREAD>0.0</AUTOTHREAD><THREADSMINDIM>0.0</THREADSMINDIM>"}) {
        SCOPED_TRACE(keys);
        GainProcessor processor((CoreAnsx(keys) +
                                 "<DSPBUFFER>256</DSPBUFFER><FADEOUTBYPASS>20000</FADEOUTBYPASS>"
                                 "<FADEINBYPASS>20000</FADEINBYPASS>")
                                    .c_str());
        const long delay = processor.delay();
        std::atomic<int> switches = 0;
        const auto use = [&](const std::stop_token& end) {
            for (int round = 0; !end.stop_requested(); ++round, ++switches) {
                processor.smpby(round % 2 == 1, round % 3 > 0, false);
                processor.change();
                processor.blksz(round % 5 * 100);
            }
        };
        const std::jthread users[] = {std::jthread(use), std::jthread(use)};

        HostStream host{processor, 100};
        HostStream::Samples signal(5000);
        const auto sampleAt = [](long position) { return std::sin(static_cast<double>(position) * 0.01); };
        const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(300);
        for (long begin = 0; switches < 10 || std::chrono::steady_clock::now() < end;
             begin += std::ssize(signal)) {
            for (int i = 0; i < std::ssize(signal); ++i)
                signal[i] = sampleAt(begin + i);
            const HostStream::Samples heard = host.play(signal)[0];
            for (long i = std::max(delay - begin, 0L); i < std::ssize(signal); ++i)
                ASSERT_NEAR(heard[i], sampleAt(begin + i - delay), 1e-9) << begin + i;
        }
    }
}
