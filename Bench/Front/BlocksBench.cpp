#include "../../Tests/Front/EngineRig.h"

#include <benchmark/benchmark.h>
#include <chrono>

namespace {

// Measures how long an engine takes to route a block of 64 frames through chains that don't change it. The
// arguments are the number of chains, and the number of routes into each. `share` is the time in the best
// iteration, relative to the block's duration at 44.1 kHz.
void WayWithoutProcessors(benchmark::State& state)
{
    const int chains = static_cast<int>(state.range(0)), routes = static_cast<int>(state.range(1));
    std::string document;
    for (int chain = 0; chain < chains; ++chain) {
        document +=
            "<ROW" + std::to_string(chain) + "><COL0><SETUP>" + std::to_string(chain + 1) + "</SETUP>";
        for (int i = 1; i <= routes; ++i) {
            const std::string name = "CHANFUN" + std::to_string(i);
            document += "<" + name + "><FUN>true dummy sum</FUN><A>0</A></" + name + ">";
        }
        document += "</COL0></ROW" + std::to_string(chain) + ">";
    }
    const Gains data;
    replaceFile(data.folder / "graph.xml", "<ROUTING>" + document + "</ROUTING>");
    Engine engine(data, chains, "<TRUEDUMMY>1</TRUEDUMMY><ROUTINGROMNAME>graph.xml</ROUTINGROMNAME>");
    engine.remap();

    constexpr long frames = 64;
    constexpr int blocks = 1000;
    std::vector<float> rows[4];
    for (auto& row : rows)
        row.resize(frames);
    double best = 1e9;
    for (auto _ : state) {
        const auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < blocks; ++i)
            engine.prcss({.inputs = {.rows = {rows[0].data(), rows[1].data()}},
                          .outputs = {.rows = {rows[2].data(), rows[3].data()}},
                          .frames = frames},
                         2);
        const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
        best = std::min(best, time.count() / blocks);
    }
    state.counters["share"] = best * 44100 / frames;
}
BENCHMARK(WayWithoutProcessors)->Args({1, 0})->Args({8, 3})->Args({8, 24})->Iterations(50);

}
