/*
 * A Panel joins a CoreEdit to a FakeDisplay and a FakeInstance. OpenWindow times opening the
 * editor and drawing its first picture, but not closing it. Follow publishes snapshots to the
 * instance at a fixed pace and sums the processor time that the whole process uses meanwhile.
 */
#include "../../Tests/Editor/FakeDisplay.h"
#include "../../Tests/Editor/FakeInstance.h"
#include "CoreEdit.h"
#include "SkinRig.h"

#include <benchmark/benchmark.h>
#include <ctime>

namespace {

// A panel with the built-in layout.
struct Panel {
    Panel()
    {
        instance.put(PanelProperty::displayData, display.shown.values.data(), display.shown.values.size());
    }

    // The editor refers to the skin, the display and the instance, so they are declared before it:
    // they are built first and destroyed last.
    SkinOf skin{""};
    FakeDisplay display;
    FakeInstance instance;
    // The empty owner makes this a pointer that doesn't free the skin.
    CoreEdit editor{{.skin = CoreSptr<CoreSkin>(CoreSptr<void>(), &skin.skin), .properties = &instance},
                    display,
                    nullptr,
                    {}};
};

void OpenWindow(benchmark::State& state)
{
    Panel panel;
    for (auto _ : state) {
        panel.editor.open(nullptr);
        panel.editor.getFrame()->picture();
        state.PauseTiming();
        panel.editor.close();
        state.ResumeTiming();
    }
}
BENCHMARK(OpenWindow)->Unit(benchmark::kMillisecond);

// Measures the share of a CPU core that a panel needs to receive and paint 30 snapshots a second. The
// argument is 1 if all controls, all meters and 50 cells change with each snapshot, otherwise 0.
void Follow(benchmark::State& state)
{
    constexpr int snapshots = 60;
    const bool allChanges = state.range(0);
    Panel panel;
    std::fill_n(panel.display.shown.values.begin(), 58 * 14, 0.5);
    panel.editor.open(nullptr);
    double busy = 0;
    for (auto _ : state) {
        const std::clock_t start = std::clock();
        for (int i = 0; i < snapshots; ++i) {
            // Steps run from 0 to 49 and start over, so neighbouring snapshots differ. Without
            // changes, the step stays 0 and each snapshot repeats the first.
            const int step = allChanges ? i % 50 : 0;
            PanelSnapshot now;
            now.parameters.fill(float(step) / 50);
            now.freshLevels = 1;
            now.levels.fill(-step);
            std::fill_n(panel.display.shown.values.begin(), 50, step / 50.0);
            panel.instance.put(PanelProperty::displayData, panel.display.shown.values.data(),
                               panel.display.shown.values.size());
            panel.instance.publish(now);
            std::this_thread::sleep_for(std::chrono::microseconds(33'333));
            panel.editor.getFrame()->picture();
        }
        busy += double(std::clock() - start) / CLOCKS_PER_SEC;
    }
    // 60 snapshots stand for 2 seconds, so 0.1 seconds of processor time give a share of 0.05. The
    // sleep adds next to nothing to std::clock.
    state.counters["share"] = busy / double(state.iterations()) / (snapshots / 30.0);
}
BENCHMARK(Follow)->Arg(0)->Arg(1)->Iterations(1);

}
