#include "../../Tests/Processor/ProgramRig.h"
#include "CoreDnrm.h"
#include "Ratio.h"

#include <cmath>

namespace {

// A folder with one program: a room of a second, which may get louder and softer by an LFO.
struct Room : DataFolder {
    explicit Room(const std::string& keys = "")
    {
        Samples samples(44100);
        for (size_t i = 0; i < samples.size(); ++i)
            samples[i] = std::sin(static_cast<double>(i * i)) * std::exp(-1e-4 * static_cast<double>(i));
        wave("room.wav", samples, samples);
        program("Room", "<LFO1><SHAPE>Sine</SHAPE><MINRATE>5</MINRATE><MAXRATE>5</MAXRATE></LFO1>" + keys +
                            "<H1><ELEMENT><VECTOR><COMMON><OT1><LENGTH>1000000</LENGTH></OT1>"
                            "<OT2><LENGTH>1000000</LENGTH></OT2></COMMON><ELEMENT>"
                            "<FILENAME>room.wav</FILENAME></ELEMENT></VECTOR>" +
                            (keys == "" ? "" : "<CONTROL><GAINSOURCE>LFO1</GAINSOURCE></CONTROL>") +
                            "</ELEMENT></H1>");
    }
};

class OneSection : public LoadedProcessor {
public:
    OneSection(const Room& data, int64_t engine, int64_t threads)
        : LoadedProcessor(data, "<OTIMED>" + std::to_string(engine) + "</OTIMED><THREADS>" +
                                    std::to_string(threads) + "</THREADS>")
    {
        load(0);
        smpby(false, false, false);
    }

    // The same engine on the same pieces, without all that stands around it. It hears what the last block has
    // left: engines skip silence.
    void convolve(long frames)
    {
        const Pause pause = lockp();
        const CoreDnrm quiet;
        const CoreHloc& section = convolution.sections[0];
        const int piece = static_cast<int>(processing.response.size());
        for (long done = 0; done < frames; done += piece)
            section.engine->cnvlc(processing.response, processing.y, section.response, piece,
                                  {meters[0], meters[1]});
    }

private:
    CoreTime meters[2];
};

struct Block {
    explicit Block(long frames) : samples(frames, 0.1f) {}

    std::vector<float> samples;
    HostBlock block{.inputs = {.rows = {samples.data(), samples.data()}},
                    .outputs = {.rows = {samples.data(), samples.data()}},
                    .frames = static_cast<long>(samples.size())};
};

// The way of blocks through a processor with one H section, beside the convolution alone. The arguments are
// the engine, the host's frames, and whether there is a worker.
void WholeWay(benchmark::State& state)
{
    constexpr long frames = 1 << 17;
    const Room data;
    OneSection processor(data, state.range(0), state.range(2));
    const Block host(state.range(1));
    reportRatio(
        state,
        [&] {
            for (long done = 0; done < frames; done += host.block.frames)
                processor.prcss(host.block);
        },
        [&] { processor.convolve(frames); });
}
BENCHMARK(WholeWay)->ArgsProduct({{3, 20}, {64, 512, 4096}, {0, 1}})->Iterations(20);

// The longest block of a second, as a share of the time that it lasts, while kernels fade into each other at
// every update. The best of all iterations: others use the machine, too.
void LongestBlock(benchmark::State& state)
{
    const Room data("<SMOOTH>1</SMOOTH>");
    OneSection processor(data, state.range(0), 0);
    const Block host(state.range(1));
    double best = 1e9;
    for (auto _ : state) {
        double longest = 0;
        for (long done = 0; done < 44100; done += host.block.frames) {
            const auto start = std::chrono::steady_clock::now();
            processor.prcss(host.block);
            const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
            longest = std::max(longest, time.count());
        }
        best = std::min(best, longest);
    }
    state.counters["share"] = best * 44100 / static_cast<double>(host.block.frames);
}
BENCHMARK(LongestBlock)->ArgsProduct({{3, 20}, {64, 512, 4096}})->Iterations(20);

}
