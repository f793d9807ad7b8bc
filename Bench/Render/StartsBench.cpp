#include "HostCalls.h"
#include "Renderer.h"

#include <cmath>

// Measures the first blocks after the host has started to play, with long responses. From the first block on,
// the host's automation changes all controls.

namespace {

constexpr long frames = 64, rate = 48000;

class Track {
public:
    explicit Track(const char* program) : renderer(RESOURCES, rate) { renderer.choose(program); }

    void stop() { renderer.engine().clean(); }    // restarts the program, and clears all buffered sound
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

// Reports the CPU time of a block for all tracks together, in microseconds. A block lasts 1333 microseconds.
// Each block's time is the shortest of all starts, to leave out delays by other processes. The arguments are
// the number of tracks, and whether the controls already had the automation's first values before the start.
void firstBlocks(benchmark::State& state, const char* program)
{
    const bool stoodThere = state.range(1);
    std::vector<std::unique_ptr<Track>> tracks;
    while (std::ssize(tracks) < state.range(0))
        tracks.push_back(std::make_unique<Track>(program));

    std::vector<double> least(3 * 8192 / frames, 1e9);    // enough blocks for the response to change twice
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
