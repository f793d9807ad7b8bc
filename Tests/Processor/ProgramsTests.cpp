#include "ProgramRig.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

using Samples = DataFolder::Samples;

// Repeatable noise that falls to nothing; it is loudest at its beginning.
Samples noise(int length, unsigned seed, double decay = 0)
{
    Samples samples(length);
    for (int i = 0; i < length; ++i) {
        seed = (seed * 1103515245u + 12345u) & 0x7FFFFFFFu;
        samples[i] = (seed / 1073741824.0 - 1.0) * 0.3 * std::exp(-decay * i / length);
    }
    return samples;
}

Samples room(int length, unsigned seed)
{
    Samples samples = noise(length, seed, 5);
    samples[0] = 1;
    samples[length - 1] = 0;
    return samples;
}

// The textbook sum, for some places.
double convolved(const Samples& input, const Samples& response, long place)
{
    double sum = 0;
    for (long tap = 0; tap < std::min<long>(std::ssize(response), place + 1); ++tap)
        sum += response[tap] * input[place - tap];
    return sum;
}

}

TEST(Programs, noiseThroughAResponseIsTheDirectConvolution)
{
    DataFolder data;
    data.program("Silence", DataFolder::section(1, "short.wav"));
    data.program("Short", DataFolder::section(1, "short.wav"));
    data.program("Long", DataFolder::section(1, "long.wav"));
    const Samples responses[2][2] = {{room(400, 1), room(400, 2)}, {room(20000, 3), room(20000, 4)}};
    data.wave("short.wav", responses[0][0], responses[0][1]);
    data.wave("long.wav", responses[1][0], responses[1][1]);

    Samples input(90000);    // first silence, until the responses have settled
    std::ranges::copy(noise(30000, 5), input.begin() + 60000);
    for (const char* engine : {"3", "20"})
        for (const char* threads : {"", "<THREADS>2</THREADS>"})
            for (const long blockFrames : {64, 1000, 9000}) {
                SCOPED_TRACE(testing::Message() << engine << threads << " " << blockFrames);
                const bool isLong = engine[0] == '2';
                LoadedProcessor processor(data, std::string("<OTIMED>") + engine + "</OTIMED>" + threads);
                ASSERT_TRUE(processor.load(isLong ? 2 : 1));
                processor.smpby(false, false, false);
                const auto output = HostStream{processor, blockFrames}.play(input);
                for (const int channel : {0, 1})
                    for (long i = 60000; i < std::ssize(input) - processor.delay(); i += 7)
                        ASSERT_NEAR(output[channel][i + processor.delay()],
                                    convolved(input, responses[isLong][channel], i), 1e-9)
                            << i;
            }
}
