#include "AllocationCount.h"
#include "HostStream.h"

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
        road.settle(*program);
        adjml();
        adjrt(setup.programRate);
        boot.pending = false;
    }
    long delay() const { return bypass.delay; }
    void change() { const Detour detour(*this); }
};

HostStream::Samples click(long length, long place = 0)
{
    HostStream::Samples signal(length);
    signal[place] = 1;
    return signal;
}

}

TEST(Audio, aClickLeavesAfterTheLatencyOnBothWays)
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

// With a program that changes nothing, nobody must hear which way the sound takes.
TEST(AudioThreads, theSoundGoesOnWhileTheWayChanges)
{
    for (const char* keys :
         {"", "<THREADS>2</THREADS><AUTOTHREAD>0.0</AUTOTHREAD><THREADSMINDIM>0.0</THREADSMINDIM>"}) {
        SCOPED_TRACE(keys);
        GainProcessor processor((CoreAnsx(keys) +
                                 "<DSPBUFFER>256</DSPBUFFER><FADEOUTBYPASS>20000</FADEOUTBYPASS>"
                                 "<FADEINBYPASS>20000</FADEINBYPASS>")
                                    .c_str());
        std::atomic<bool> playing = true;
        int switches = 0;
        std::thread user([&] {
            for (; playing; ++switches) {
                processor.smpby(switches % 2 == 1, switches % 3 > 0, false);
                processor.change();
                processor.blksz(switches % 5 * 100);
            }
        });

        HostStream host{processor, 100};
        HostStream::Samples signal(5000);
        long position = 0;
        std::vector<double> heard, sent;
        const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(300);
        while (std::chrono::steady_clock::now() < end) {
            for (double& sample : signal)
                sample = std::sin(++position * 0.01);
            sent.insert(sent.end(), signal.begin(), signal.end());
            const auto [left, right] = host.play(signal);
            heard.insert(heard.end(), left.begin(), left.end());
        }
        playing = false;
        user.join();

        EXPECT_GT(switches, 10);
        for (size_t i = processor.delay(); i < heard.size(); ++i)
            ASSERT_NEAR(heard[i], sent[i - processor.delay()], 1e-9) << i;
    }
}
