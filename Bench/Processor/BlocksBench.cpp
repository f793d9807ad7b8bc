#include "../../Tests/Processor/ProgramRig.h"
#include "CoreDnrm.h"
#include "HostCalls.h"
#include "Ratio.h"

#include <cmath>

namespace {

// A folder with one program, which has a response of one second. `keys` is more XML for the program. Unless
// `keys` is empty, an LFO controls the gain.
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
    OneSection(const Room& data, int64_t algorithm, int64_t threads)
        : LoadedProcessor(data, "<OTIMED>" + std::to_string(algorithm) + "</OTIMED><THREADS>" +
                                    std::to_string(threads) + "</THREADS>")
    {
        load(0);
        smpby(false, false, false);
    }

    // Runs only the convolution, one DSP buffer at a time. The input is the sound that the last block has
    // left in the ring, as the convolution would skip silence.
    void convolve(long frames)
    {
        const Pause pause = lockp();
        const CoreDnrm quiet;
        const Convolution::Section& section = convolution->sections()[0];
        const int piece = static_cast<int>(setup.collectedBlock);
        for (long done = 0; done < frames; done += piece)
            section.convolver->cnvlc({.in = programPath.rings.output.at(0),
                                      .out = output,
                                      .response = section.response,
                                      .frames = piece,
                                      .meters = {meters[0], meters[1]}});
    }

private:
    const StereoBuffer output{services.pool, setup.collectedBlock};
    CoreTime meters[2];
};

struct Block {
    explicit Block(long frames) : samples(frames, 0.1f) {}

    std::vector<float> samples;
    HostBlock block{.inputs = {.rows = {samples.data(), samples.data()}},
                    .outputs = {.rows = {samples.data(), samples.data()}},
                    .frames = static_cast<long>(samples.size())};
};

// Compares a processor with one convolution to that convolution alone. The arguments are the algorithm,
// the host's block size, and whether there is a worker thread.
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

// Compares a processor without convolution to a plain loop over the same samples. The argument is whether the
// meters are read.
void AroundTheConvolution(benchmark::State& state)
{
    constexpr long frames = 1 << 17;
    DataFolder data;
    data.program("Gain", "<A1><CONTROL><GAINPADFACTOR>-6</GAINPADFACTOR></CONTROL></A1>");
    LoadedProcessor processor(data, "<DSPBUFFER>512</DSPBUFFER>");
    processor.setmt(2, true);
    processor.load(0);
    processor.smpby(false, false, false);
    const Block host(512);
    const CorePrcs::CoreBnst left{0};
    const auto play = [&] {
        for (long done = 0; done < frames; done += host.block.frames)
            processor.prcss(host.block);
        if (state.range(0))
            processor.getbd(Property::level, &left);
    };
    // Plays about 12 seconds first, so that the measurement begins in a steady state.
    for (int second = 0; second < 12; second += 3)
        play();
    std::vector<float> samples(host.samples), output(host.samples);
    reportRatio(state, play, [&] {
        for (long done = 0; done < frames; done += 512)
            for (const double gain : {0.5, 0.501}) {
                for (size_t i = 0; i < samples.size(); ++i)
                    output[i] = static_cast<float>(samples[i] * gain);
                benchmark::DoNotOptimize(output.data());
                benchmark::ClobberMemory();
            }
    });
}
BENCHMARK(AroundTheConvolution)->ArgName("metered")->Arg(0)->Arg(1)->Iterations(50);

// Measures a processor with stereo responses of four seconds. The argument `doing` says what changes:
// - `resting`: nothing.
// - `moving`: a control changes the mix of the responses before each block.
// - `fading`: as `moving`, and the sound fades from each mix to the next.
// - `synchronised`: the responses are also convolved with a constant response from a sync slot.
// - `synchronising`: as `moving`, but the sync slot's response changes too, and each mix is written to
//   another sync slot.
enum Doing : int64_t { resting, moving, fading, synchronised, synchronising };

void HostBlocks(benchmark::State& state)
{
    const int rate = static_cast<int>(state.range(0));
    const Doing doing = static_cast<Doing>(state.range(2));
    DataFolder data;
    for (const char* name : {"near.wav", "far.wav"}) {
        DataFolder::Samples samples(4 * rate);
        for (size_t i = 0; i < samples.size(); ++i)
            samples[i] =
                std::sin(static_cast<double>(i * i) + name[0]) * std::exp(-1e-5 * static_cast<double>(i));
        data.wave(name, samples, samples, rate);
    }
    data.program("Hall", std::string("<MIX1>0.5</MIX1>") + (doing == fading ? "<SMOOTH>1</SMOOTH>" : "") +
                             "<H1>" +
                             (doing >= synchronised ? "<SYNCBEGIN>1</SYNCBEGIN><SYNCEND>1</SYNCEND>" : "") +
                             "<FORCEOT2>1</FORCEOT2><ELEMENT><VECTOR><COMMON>" +
                             (doing == synchronising ? "<SYNC>2</SYNC>" : "") +
                             "<MINVALUE>0.0</MINVALUE>"
                             "<MAXVALUE>1</MAXVALUE><OT2><LENGTH>4000000</LENGTH></OT2></COMMON>"
                             "<ELEMENT><FILENAME>near.wav</FILENAME><WEIGHT>0.0</WEIGHT></ELEMENT>"
                             "<ELEMENT><FILENAME>far.wav</FILENAME><WEIGHT>1</WEIGHT></ELEMENT></VECTOR>"
                             "<CONTROL><SOURCE>MIX1</SOURCE></CONTROL></ELEMENT></H1>");
    LoadedProcessor processor(data, "<DSPBUFFER>64</DSPBUFFER><LFREQD>20000000</LFREQD>"
                                    "<RATECONVERSION>20000000</RATECONVERSION>");
    processor.irate(rate);
    const DataFolder::Samples click = {1};
    const auto fillSlot = [&](double gain) {
        processor.syncSlots().put__(1, -1, click.data(), click.data(), 1, 0, gain, false);
    };
    fillSlot(1);
    processor.load(0);
    processor.smpby(false, false, false);

    const Block host(state.range(1));
    double position = 0;
    constexpr long cycle = 3 * 8192;    // frames: as long as three of the longest partitions
    reportCalls(state, host.block.frames, rate, cycle, [&] {
        position += 0.001;
        if (doing == moving || doing == fading || doing == synchronising)
            processor.setiv(0, std::abs(std::sin(position)), true);
        if (doing == synchronising)
            fillSlot(1 + position);
        processor.prcss(host.block);
    });
}
BENCHMARK(HostBlocks)
    ->ArgNames({"rate", "frames", "doing"})
    ->ArgsProduct({{48000, 96000},
                   {32, 64, 256, 1024},
                   {resting, moving, fading, synchronised, synchronising}})
    ->ArgsProduct({{192000}, {64, 256, 1024}, {resting, moving, fading, synchronising}})
    ->Iterations(10);

// Measures how long blocks take while another thread keeps saving the session. Reports the longest call of
// the best iteration, in microseconds. This is elapsed time, as a call that waits takes no CPU time.
void WhileTheHostSaves(benchmark::State& state)
{
    const Room data;
    OneSection processor(data, 20, 0);
    const Block host(64);
    const std::jthread saves([&](const std::stop_token& ends) {
        while (state.range(0) && !ends.stop_requested())
            processor.getck(false);
    });
    double least = 1e9;
    for (auto _ : state) {
        double worst = 0;
        for (int call = 0; call < 256; ++call) {
            const auto before = std::chrono::steady_clock::now();
            processor.prcss(host.block);
            worst = std::max(
                worst, std::chrono::duration<double>(std::chrono::steady_clock::now() - before).count());
        }
        least = std::min(least, worst);
    }
    state.counters["worst_us"] = least * 1e6;
}
BENCHMARK(WhileTheHostSaves)->ArgName("saving")->Arg(0)->Arg(1)->Iterations(200);

}
