/*
 * Writes 60 wave files to a temporary folder, builds a program document that refers to them, and
 * times two ways of getting them into memory. `load` goes through the whole program, while `read`
 * opens each file with a reader and fills plain arrays. Both take their memory from the same pool
 * and their files from the same `files`, so the ratio shows what the program adds to the reading.
 */
#include "../../Tests/Support/TemporaryFolder.h"
#include "CoreProg.h"
#include "CoreWavs.h"
#include "CoreWvfr.h"
#include "CoreXml_.h"
#include "Ratio.h"

namespace {

// Compares loading a program of 60 stereo responses of 2 seconds to reading its files into memory. The
// argument is the sample rate of the files; the program runs at 44100 Hz.
void SixtyResponses(benchmark::State& state)
{
    const int rate = static_cast<int>(state.range(0));
    constexpr int count = 60;
    TemporaryFolder folder;
    const auto pool = std::make_shared<CorePool>();
    const auto files = std::make_shared<CoreFsys>(pool, folder / "");

    std::vector<double> samples(2 * rate);
    // The remainder keeps the sine's argument below 100, and the divisor halves the level by
    // sample 1000.
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] =
            std::sin(0.01 * static_cast<double>(i * i % 9973)) / (1.0 + 0.001 * static_cast<double>(i));
    CoreAnsx elements;
    for (int i = 0; i < count; ++i) {
        const CoreAnsx name = CoreAnsx(i) + ".wav";
        CoreWvfw::exprt(folder / name.str(), 2, rate, samples.size(), samples.data(), samples.data(), false);
        // The weights run from 0 to 59, within the MAXVALUE of 60 below.
        elements +=
            CoreAnsx("<ELEMENT><FILENAME>") + name + "</FILENAME><WEIGHT>" + i + "</WEIGHT></ELEMENT>";
    }
    CoreXml_ document;
    document.getfc(
        CoreAnsx("<PROGRAM><H1><ELEMENT><VECTOR><COMMON><MAXVALUE>60</MAXVALUE><LENGTH>2000000</LENGTH>"
                 "</COMMON>") +
        elements + "</VECTOR></ELEMENT></H1></PROGRAM>");
    CoreProg program({.pool = pool, .files = files, .blink = std::make_shared<CoreBlnk>()},
                     {.stageLimits = {2'000'000, 2'000'000},
                      .rateConversionLimit = 9'000'000,
                      .smallestBlock = 64,
                      .largestBlock = 1024});

    const auto load = [&] {
        if (!program.load_(document.getrt(), {}))
            state.SkipWithError("the program didn't load");
        program.uload();    // so that `read` finds as much free memory as `load`
    };
    // Runs before `read` has ever allocated anything, so the peak below comes from loading alone.
    load();
    state.counters["memory"] =
        pool->getxa() / (program.streamed.bytes + 1);    // peak memory use, relative to the samples' size
    const auto read = [&] {
        // Holds the 120 channels until the end of the call, so that the responses are in memory
        // together. Response i has its left channel at 2 * i and its right one at 2 * i + 1.
        std::vector<CoreArpl<double>> responses(2 * count);
        for (int i = 0; i < count; ++i) {
            CoreWvfr reader(files);
            reader.setfr(44100);
            reader.open_(CoreAnsx(i) + ".wav", true);
            // The length is known once the file is open, and both arrays need their size before
            // `getdt` fills them.
            for (int channel : {0, 1})
                responses[2 * i + channel].init_(pool, CorePool::doubles, reader.getdw(), "PRG2");
            reader.getdt(reader.getdw(), responses[2 * i].data(), responses[2 * i + 1].data());
        }
    };
    reportRatio(state, load, read);
}

// Files at 44100 Hz match the program's rate; those at 48000 Hz don't.
BENCHMARK(SixtyResponses)->Arg(44100)->Arg(48000)->Unit(benchmark::kMillisecond);

}
