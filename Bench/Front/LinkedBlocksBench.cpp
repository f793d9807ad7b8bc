#include "Latencies.h"
#include "LinkedEngine.h"

#include <benchmark/benchmark.h>

// Measures how long it takes to send blocks of 64 frames through an engine in another process, while another
// thread reads the engine's properties. The engine doesn't change the sound, so this is mostly the time of
// the transport. For comparison, plain system calls exchange messages of a similar length.

namespace {

constexpr int frames = 64;
constexpr double blockMicroseconds = frames * 1e6 / 44100;

// Another process that sends back all that it receives.
class Echo {
public:
    Echo() : other([this](const OtherProcess::Ready& ready) { answer(ready); }) {}
    ~Echo()
    {
        for (const int end : ends)
            ::close(end);
    }
    void exchange()
    {
        ::send(ends[0], bytes, sizeof bytes, 0);
        ::recv(ends[0], bytes, sizeof bytes, MSG_WAITALL);
    }

private:
    void answer(const OtherProcess::Ready& ready)
    {
        ready(1);
        while (::recv(ends[1], bytes, sizeof bytes, MSG_WAITALL) == sizeof bytes)
            ::send(ends[1], bytes, sizeof bytes, 0);
    }
    static std::array<int, 2> connected()
    {
        std::array<int, 2> ends{};
        ::socketpair(AF_UNIX, SOCK_STREAM, 0, ends.data());
        return ends;
    }
    const std::array<int, 2> ends = connected();
    char bytes[590] = {};    // as long as the request for a block
    OtherProcess other;
};

void LinkedBlocks(benchmark::State& state)
{
    const LinkedEngine linked(1);
    const auto& engine = linked();
    std::atomic<bool> done = false;
    std::thread readingProperties([&] {
        while (!done)
            engine->getbd(Property::positionInUse);
    });
    Echo echo;
    Latencies blocks;
    Latencies bare;
    float samples[2][frames] = {};
    const HostBlock block{.inputs = {.rows = {samples[0], samples[1]}},
                          .outputs = {.rows = {samples[0], samples[1]}},
                          .frames = frames};
    for (auto _ : state) {
        for (int i = 0; i < 1000; ++i)
            blocks.measure([&] { engine->prcss(block, 2); });
        for (int i = 0; i < 1000; ++i)
            bare.measure([&] { echo.exchange(); });
    }
    done = true;
    readingProperties.join();

    const double highest = blocks.highest();
    state.counters["99.9%_us"] = highest;
    state.counters["bare_99.9%_us"] = bare.highest();
    state.counters["of_the_block"] = highest / blockMicroseconds;    // should be 0.25 at most
}
BENCHMARK(LinkedBlocks)->Iterations(100)->UseRealTime();

}
