#include "HostCalls.h"
#include "Renderer.h"

#include <cmath>

// What the first blocks of long responses take where the host's automation comes with them: all controls move
// from there on.

namespace {

constexpr long frames = 64, rate = 48000;

class Track {
public:
    explicit Track(const char* program) : renderer(RESOURCES, rate) { renderer.choose(program); }

    void stop() { renderer.engine().clean(); }    // and its host sends no blocks then
    void move(long block)
    {
        for (short control = 0; control < 4; ++control)
            renderer.engine().setiv(control,
                                    0.5 + 0.4 * std::sin(control + 0.01 * static_cast<double>(block)), true);
    }
    void play(long block)
    {
        move(block);
        renderer.engine().prcss({.inputs = {.rows = {in.data(), in.data()}, .doubles = true},
                                 .outputs = {.rows = {left.data(), right.data()}, .doubles = true},
                                 .frames = frames});
    }

private:
    Renderer renderer;
    std::vector<double> in = std::vector<double>(frames, 0.1), left = in, right = in;
};

// In microseconds of the processor's time, for so many tracks one after the other: a block has 1333. The best
// of all starts counts for each block, as the machine does other things besides. The controls may have stood
// where the automation begins.
void firstBlocks(benchmark::State& state, const char* program)
{
    const bool stoodThere = state.range(1);
    std::vector<std::unique_ptr<Track>> tracks;
    while (std::ssize(tracks) < state.range(0))
        tracks.push_back(std::make_unique<Track>(program));

    std::vector<double> least(3 * 8192 / frames, 1e9);    // in which the response changes twice
    for (auto _ : state) {
        for (auto& track : tracks) {
            if (stoodThere)
                track->move(0);
            track->stop();
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        auto next = std::chrono::steady_clock::now();
        for (long block = 0; double& time : least) {
            const double before = processorTime();
            for (auto& track : tracks)
                track->play(block);
            time = std::min(time, processorTime() - before);
            ++block;
            next += std::chrono::microseconds(1'000'000 * frames / rate);
            std::this_thread::sleep_until(next);
        }
    }
    state.counters["first_us"] = least[0] * 1e6;
    state.counters["worstLater_us"] = *std::max_element(least.begin() + 1, least.end()) * 1e6;
}
BENCHMARK_CAPTURE(firstBlocks, Room, "Room")
    ->ArgNames({"tracks", "stoodThere"})
    ->ArgsProduct({{1, 20}, {0, 1}})
    ->Iterations(10);
BENCHMARK_CAPTURE(firstBlocks, Plate, "Plate")
    ->ArgNames({"tracks", "stoodThere"})
    ->ArgsProduct({{1, 20}, {0, 1}})
    ->Iterations(10);

}
