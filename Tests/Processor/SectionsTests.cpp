#include "ProgramRig.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace {

using Samples = DataFolder::Samples;

Samples click(int length, int place, double height = 1)
{
    Samples samples(length);
    samples[place] = height;
    return samples;
}

}

// Each response is a single click, so the output is a formula of the input, with any algorithm and any size
// of blocks.
TEST(Sections, addUpTheirResponsesToThePowersOfTheInput)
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
                const long delay = std::max(processor.delay(), processor.convolution->offset());
                for (long i = settled; i < std::ssize(input) - delay; ++i)
                    ASSERT_NEAR(output[i + delay], cases[slot].expected(input[i]), 1e-9) << i;
            }
}

// Random programs. Sections of different lengths need blocks of different lengths. The input is a row of
// clicks, so that the expected output is a short sum: the responses, scaled by the powers of the clicks.
TEST(Sections, addUpToTheDirectConvolutionForAnyLengths)
{
    constexpr int frames = 40000, settled = 12000;
    std::mt19937 chance(12);
    const auto pick = [&](auto... values) {
        const std::array all = {values...};
        return all[chance() % all.size()];
    };
    for (int round = 0; round < 120; ++round) {
        const int algorithm = pick(0, 1, 2, 3, 4, 5, 9, 10, 11, 18, 19, 20, 21, 22, 23, 24, 25, 26);
        const int sections = pick(1, 2, 3, 4), longest = CoreCnvl::getbe(algorithm) ? 20000 : 400;
        std::string program = pick("", "<SMOOTH>1</SMOOTH>", "<SMOOTH>3</SMOOTH>");
        DataFolder data;
        std::vector<Samples> responses;
        for (int number = 1; number <= sections; ++number) {
            const int length = number == 3 ? std::ssize(responses.back()) : 16 + chance() % longest;
            Samples response(length, 1.0);    // the loudest sample comes first
            for (int i = 1; i < length; ++i)
                response[i] = 0.9 * std::sin(i * i * 0.7 + number) * (1 - (i + 1) / double(length));
            const std::string file = std::to_string(number) + ".wav";
            data.wave(file, response);
            program += DataFolder::section(number, file);
            responses.push_back(std::move(response));
        }
        data.program("Any", program);

        Samples input(frames), expected(frames);
        for (int i = settled; i < frames; i += 1 + chance() % 2000) {
            input[i] = pick(0.7, -0.4, 0.2);
            double power = 1;
            for (const Samples& response : responses) {
                power *= input[i];
                for (int tap = 0; tap < std::min<int>(response.size(), frames - i); ++tap)
                    expected[i + tap] += power * response[tap];
            }
        }
        double loudest = 0;
        for (const double sample : expected)
            loudest = std::max(loudest, std::abs(sample));

        const std::string setup = "<HDIM>4</HDIM><OTIMED>" + std::to_string(algorithm) + "</OTIMED>" +
                                  pick("", "<DSPBUFFER>512</DSPBUFFER>", "<DSPBUFFER>2048</DSPBUFFER>",
                                       "<ZEROLATENCY>1</ZEROLATENCY><HOSTBUFFER>128</HOSTBUFFER>") +
                                  pick("", "<PROGRAMRATE>40000</PROGRAMRATE>");
        for (const long blockFrames : {pick(64L, 333L), pick(1024L, 9000L)}) {
            SCOPED_TRACE(testing::Message() << round << setup << program << blockFrames);
            LoadedProcessor processor(data, setup);
            ASSERT_TRUE(processor.load(0));
            processor.smpby(false, false, false);
            const auto output = HostStream{processor, blockFrames}.play(input)[0];
            const long delay = std::max(processor.delay(), processor.convolution->offset());
            double distance = 0;
            for (long i = settled; i < frames - delay; ++i)
                distance = std::max(distance, std::abs(output[i + delay] - expected[i]));
            ASSERT_LT(distance, 1e-8 * loudest);
        }
    }
}

// The peak of the response has to sound together with the dry sound.
TEST(Sections, soundAtTheSameTimeAsTheDrySound)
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

// This section's response is convolved with another one from a sync slot (CoreVcsy). Smoothing must not
// change the result.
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
        const auto put = [&](double height) {
            const Samples element = click(3000, 0, height);
            processor.syncSlots().put__(1, -1, element.data(), element.data(), 3000, 0, 1, false);
        };
        put(0.5);
        ASSERT_TRUE(processor.load(slot));
        processor.smpby(false, false, false);
        const auto output = HostStream{processor}.play(Samples(60000, 1.0))[0];
        for (size_t i = 40000; i < output.size(); ++i)
            ASSERT_NEAR(output[i], 0.25, 1e-9) << i;

        processor.clean();
        put(0.2);    // changes the slot before the sound begins
        EXPECT_NEAR(HostStream{processor}.play(Samples(processor.delay() + 1, 1.0))[0].back(), 0.1, 1e-9);
    }
}

// A long response takes some time to be mixed. After that, the sound has to follow the control.
TEST(Sections, followTheirControl)
{
    for (const int length : {3000, 40000, 400000})
        for (const char* smooth : {"", "<SMOOTH>1</SMOOTH>"}) {
            DataFolder data;
            data.wave("loud", click(length, 0, 0.8));
            data.wave("soft", click(length, 0, 0.2));
            std::string section =
                DataFolder::section(1, "loud", "<MINVALUE>0.0</MINVALUE><MAXVALUE>1</MAXVALUE>");
            section.replace(section.find("</VECTOR>"), 9,
                            "<ELEMENT><FILENAME>soft</FILENAME><WEIGHT>1</WEIGHT></ELEMENT></VECTOR>"
                            "<CONTROL><SOURCE>MIX1</SOURCE></CONTROL>");
            data.program("Level", section + smooth + "<MIX1>0.5</MIX1>");
            for (const char* setup : {"<DSPBUFFER>512</DSPBUFFER>", "", "<THREADS>2</THREADS>"}) {
                SCOPED_TRACE(testing::Message() << length << smooth << setup);
                LoadedProcessor processor(data, std::string("<OTIMED>20</OTIMED><LFREQD>20000000</LFREQD>") +
                                                    setup);
                ASSERT_TRUE(processor.load(0));
                processor.smpby(false, false, false);
                for (const auto& [position, level] : {std::pair(0.0, 0.8), {1.0, 0.2}, {0.5, 0.5}}) {
                    processor.setiv(0, position, true);
                    EXPECT_NEAR((HostStream{processor, 64}.play(Samples(90000, 1.0))[0].back()), level, 0.01);
                }
            }
        }
}
