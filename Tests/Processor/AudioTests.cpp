#include "AllocationCount.h"
#include "HostStream.h"

#include <gtest/gtest.h>

namespace {

// A processor whose program is only a gain of a half.
class GainProcessor : public CorePrcs {
public:
    explicit GainProcessor(const char* keys = "", const char* more = "")
        : CorePrcs({.pool = std::make_shared<CorePool>(), .blink = std::make_shared<CoreBlnk>()},
                   {.folder = "/nowhere/",
                    .text = CoreAnsx("<MASTER><FORCEOFFSET>0.0</FORCEOFFSET>") + keys + "</MASTER>"})
    {
        const Detour detour(*this);
        CoreXml_ document;
        program->load_(document.getfc(CoreAnsx("<PROGRAM><GAININ>0.0</GAININ><GAINOUT>0.0</GAINOUT><A1>"
                                               "<CONTROL><GAINPADFACTOR>-6.0206</GAINPADFACTOR></CONTROL>"
                                               "</A1>") +
                                      more + "</PROGRAM>"),
                       {});
        road.settle(*program);
        adjml();
        adjrt(setup.programRate);
        boot.pending = false;
    }
    long delay() const { return latency; }
};

HostStream::Samples click(long length, long place = 0)
{
    HostStream::Samples signal(length);
    signal[place] = 1;
    return signal;
}

}

TEST(Audio, aClickLeavesAfterTheReportedLatencyOnBothWays)
{
    for (const char* keys : {"", "<THREADS>2</THREADS>"})
        for (const long blockFrames : {1, 64, 1000, 8192, 9000})
            for (const bool bypassed : {true, false}) {
                SCOPED_TRACE(testing::Message() << keys << blockFrames << (bypassed ? " past" : " through"));
                GainProcessor processor(keys);
                ASSERT_EQ(processor.delay(), *keys ? 16516 : 8324);
                if (!bypassed)
                    processor.smpby(false, false, false);

                auto expected = click(40000, 100 + processor.delay());
                expected[100 + processor.delay()] = bypassed ? 1 : 0.5;
                for (const auto& channel : HostStream{processor, blockFrames}.play(click(40000, 100)))
                    for (size_t i = 0; i < channel.size(); ++i)
                        ASSERT_NEAR(channel[i], expected[i], 1e-6) << i;
            }
}
