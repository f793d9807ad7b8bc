/*
 * TimedEngine wraps calls to the engine and adds their durations to `spent`. The benchmark hands
 * one such object to the desk in both engine roles, runs a first cycle untimed, and then divides
 * the time of each further cycle by what the wrapped calls took within it. An engine method
 * without an override here counts as the page's own time.
 */
#include "DisplayPage.h"
#include "LinkedEngine.h"

#include <benchmark/benchmark.h>

// Measures an update of the display's list page, with an engine in another process. The ratio is the time of
// the update, divided by the part of it that calls to the engine take.

namespace {

using Clock = std::chrono::steady_clock;

class TimedEngine : public CoreVdsp {
public:
    using CoreVdsp::CoreVdsp;
    Clock::duration spent{};

    auto timed(auto call)
    {
        // The destructor adds the time after the return value has been made, and this also works
        // for calls that return void.
        struct Timer {
            ~Timer() { sum += Clock::now() - start; }
            Clock::duration& sum;
            Clock::time_point start = Clock::now();
        } timer{spent};
        return call();
    }

    bool getbb(Property::Flag id, const Context* at) override
    {
        return timed([&] { return CoreVdsp::getbb(id, at); });
    }
    long getbl(Property::Large id, const Context* at) override
    {
        return timed([&] { return CoreVdsp::getbl(id, at); });
    }
    int getbi(Property::Whole id, const Context* at) override
    {
        return timed([&] { return CoreVdsp::getbi(id, at); });
    }
    CoreAnsx getbs(Property::Text id, const Context* at) override
    {
        return timed([&] { return CoreVdsp::getbs(id, at); });
    }
    void setbs(Property::Text id, const CoreAnsx& text, const Context* at) override
    {
        timed([&] { CoreVdsp::setbs(id, text, at); });
    }
    void setbv(Property::Command id, const Context* at) override
    {
        timed([&] { CoreVdsp::setbv(id, at); });
    }
};

void listPagePass(benchmark::State& state)
{
    const LinkedEngine linked(40);
    const auto engine = std::make_shared<TimedEngine>(linked(), false);
    DisplayDesk desk({.parameterView = engine,
                      .engine = engine,
                      .queue = std::make_shared<CoreDspc>(),
                      .blink = std::make_shared<CoreBlnk>(),
                      .skin = std::make_shared<CoreSkin>(std::make_shared<CorePool>(), "")});
    const auto page = listPage(desk);
    DisplayPass pass;
    page->setUp(pass);
    page->cycle(pass);

    double ratio = 1e9;
    for (auto _ : state) {
        // Drops the time of setUp(), the first cycle and earlier passes, so that `spent` covers
        // the same span as `all`.
        engine->spent = {};
        const auto start = Clock::now();
        page->cycle(pass);
        const auto all = Clock::now() - start;
        // Keeps the lowest ratio. A pass of 120 microseconds with 100 in the engine gives 1.2.
        ratio =
            std::min(ratio, static_cast<double>(all.count()) / static_cast<double>(engine->spent.count()));
    }
    state.counters["ratio"] = ratio;    // should be 1.2 at most
}
// Waiting for the other process uses no processor time here, so real time is what counts.
BENCHMARK(listPagePass)->Iterations(200)->UseRealTime();

}
