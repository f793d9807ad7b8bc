#include "ProgramRig.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

using Samples = DataFolder::Samples;

Samples click(int length, int place, double height = 1)
{
    Samples samples(length);
    samples[place] = height;
    return samples;
}

}

// Responses of one click each leave a formula of the input, whichever engines and blocks there are.
TEST(Sections, addUpAsTheProgramSays)
{
    struct Case {
        const char* what;
        std::string sections;
        double (*expected)(double);
    };
    const std::string first = DataFolder::section(1, "half.wav"),
                      second = DataFolder::section(2, "whole.wav");
    const std::vector<Case> cases = {
        {"one", first, [](double x) { return 0.5 * x; }},
        {"a second one for the square", "<HDIM>2</HDIM>" + first + second,
         [](double x) { return 0.5 * x + x * x; }},
        {"kernels that are faded", "<SMOOTH>1</SMOOTH>" + first, [](double x) { return 0.5 * x; }},
        {"both", "<HDIM>2</HDIM><SMOOTH>1</SMOOTH>" + first + second,
         [](double x) { return 0.5 * x + x * x; }},
        {"direct and then in blocks", "<FORCEHYBRID>1</FORCEHYBRID>" + first,
         [](double x) { return 0.5 * x; }},
    };
    DataFolder data;
    data.wave("half.wav", click(3000, 0, 0.5));
    data.wave("whole.wav", click(3000, 0));
    for (const Case& c : cases)
        data.program(c.what, c.sections);

    constexpr long settled = 20000;
    Samples input(40000);
    for (size_t i = settled; i < input.size(); ++i)
        input[i] = std::sin(0.1 * static_cast<double>(i)) * 0.7;
    for (const char* setup : {"", "<OTIMED>20</OTIMED>", "<OTIMED>9</OTIMED><THREADS>1</THREADS>",
                              "<OTIMED>20</OTIMED><ZEROLATENCY>1</ZEROLATENCY>"})
        for (int slot = 0; slot < std::ssize(cases); ++slot)
            for (const long blockFrames : {100, 9000}) {
                SCOPED_TRACE(testing::Message() << cases[slot].what << " " << setup << " " << blockFrames);
                LoadedProcessor processor(data, std::string("<HDIM>2</HDIM>") + setup);
                ASSERT_TRUE(processor.load(slot));
                processor.smpby(false, false, false);
                const auto output = HostStream{processor, blockFrames}.play(input)[0];
                const long delay = std::max(processor.delay(), processor.engines().offset);
                for (long i = settled; i < std::ssize(input) - delay; ++i)
                    ASSERT_NEAR(output[i + delay], cases[slot].expected(input[i]), 1e-9) << i;
            }
}

// The wet sound comes as late as the dry one, wherever its response has the sync point.
TEST(Sections, meetTheDrySound)
{
    DataFolder data;
    data.wave("late.wav", click(3000, 500));
    data.program("Dry", "<GAINDRYFACTOR>0.0</GAINDRYFACTOR><GAINDRYSOURCE>ON</GAINDRYSOURCE>" +
                            DataFolder::section(1, "late.wav", "<OFFSET>2000</OFFSET>"));
    for (const auto& [keys, latency] : {std::pair("<FORCEOFFSET>-1</FORCEOFFSET>", 8324),
                                        {"", 8324},
                                        {"<FORCEOFFSET>2000</FORCEOFFSET>", 8412}}) {
        SCOPED_TRACE(keys);
        LoadedProcessor processor(data, keys);
        ASSERT_TRUE(processor.load(0));
        processor.smpby(false, false, false);
        constexpr int settled = 20000;
        const auto output = HostStream{processor}.play(click(40000, settled))[0];
        for (long i = settled; i < std::ssize(output); ++i)
            ASSERT_NEAR(output[i], i == settled + latency ? 2 : 0, 1e-9) << i - settled;
    }
}

// Both kernels of a faded section convolve with what another chain has put into the sync slots.
TEST(Sections, keepTheirSyncSlotsWhileKernelsAreFaded)
{
    DataFolder data;
    data.wave("half.wav", click(3000, 0, 0.5));
    const std::string section =
        DataFolder::section(1, "half.wav")
            .insert(std::string("<H1>").size(), "<SYNCBEGIN>1</SYNCBEGIN><SYNCEND>1</SYNCEND>");
    data.program("Hard", section);
    data.program("Smooth", section + "<SMOOTH>1</SMOOTH>");
    for (const int slot : {0, 1}) {
        SCOPED_TRACE(slot);
        LoadedProcessor processor(data, "<OTIMED>20</OTIMED>");
        const Samples element = click(3000, 0, 0.5);
        processor.syncSlots().put__(1, -1, element.data(), element.data(), 3000, 0, 1, false);
        ASSERT_TRUE(processor.load(slot));
        processor.smpby(false, false, false);
        const auto output = HostStream{processor}.play(Samples(60000, 1.0))[0];
        for (size_t i = 40000; i < output.size(); ++i)
            ASSERT_NEAR(output[i], 0.25, 1e-9) << i;
    }
}
