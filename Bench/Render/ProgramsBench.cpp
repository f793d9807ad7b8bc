#include "HostCalls.h"
#include "Renderer.h"

#include <cmath>

namespace {

// Measures a shipped program with small blocks at a high sample rate. `control` is the control that changes,
// counted from 0, or −1 for none. The longest call should take at most a sixth of its block's duration.
void Program(benchmark::State& state, const char* name, int control)
{
    constexpr long frames = 64, rate = 96000;
    Renderer renderer(RESOURCES, rate);
    renderer.choose(name);
    std::vector<double> in(frames), left(frames), right(frames);
    const CorePrcs::CoreBnst at{.index = control};
    long played = 0;
    reportCalls(state, frames, rate, rate / 4, [&] {
        if (control >= 0 && played / frames % 15 == 0)    // every 10 ms
            renderer.engine().setbd(Property::position, 0.5 + 0.5 * std::sin(played * 1e-4), &at);
        for (double& sample : in)
            sample = 0.3 * std::sin(static_cast<double>(played) * 0.01) * std::sin(played * 3e-5), ++played;
        renderer.engine().prcss({.inputs = {.rows = {in.data(), in.data()}, .doubles = true},
                                 .outputs = {.rows = {left.data(), right.data()}, .doubles = true},
                                 .frames = frames});
    });
}

const bool registered = [] {
    const std::pair<const char*, int> programs[] = {{"Room", 2}, {"Plate", 4}, {"Tube", 1}, {"Leveler", 5},
                                                    {"Echo", 3}, {"Head", 1},  {"Hall", 4}};
    for (const auto& [name, controls] : programs)
        for (int control = -1; control < controls; ++control)
            benchmark::RegisterBenchmark(
                (std::string(name) + (control < 0 ? "" : "/" + std::to_string(control + 1))).c_str(), Program,
                name, control)
                ->Iterations(5);
    return true;
}();

}
