#include "Renderer.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <sys/resource.h>
#include <thread>

// Measures how long blocks wait for another thread, which loads programs. No block should wait for more than
// a quarter of its duration.

namespace {

double secondsOf(clockid_t clock)
{
    timespec time;
    clock_gettime(clock, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

// Estimates how long a call waits for the thread `other`, such as for a lock. To leave out delays by other
// processes, the result is at most the CPU time that `other` used during the call. If the call never slept,
// the result is 0.
class Waiting {
public:
    explicit Waiting(std::thread& other) { pthread_getcpuclockid(other.native_handle(), &work); }

    double during(auto call) const
    {
        const long sleeps = sleepsSoFar();
        const double away = awaySoFar(), worked = secondsOf(work);
        call();
        return sleepsSoFar() == sleeps ? 0 : std::min(awaySoFar() - away, secondsOf(work) - worked);
    }

private:
    static long sleepsSoFar()
    {
        rusage usage;
        getrusage(RUSAGE_THREAD, &usage);
        return usage.ru_nvcsw;
    }
    static double awaySoFar() { return secondsOf(CLOCK_MONOTONIC) - secondsOf(CLOCK_THREAD_CPUTIME_ID); }

    clockid_t work;
};

// Another thread keeps loading the next program, by its slot or as a host's preset, and changes a control.
// The pauses between blocks are short, so that most changes overlap with a block. Reports the waits in
// microseconds. On a busy machine, `longest_us` isn't reliable.
void WhileProgramsChange(benchmark::State& state)
{
    constexpr long frames = 64, rate = 48000;
    const bool byPreset = state.range(0);
    Renderer renderer(RESOURCES, rate);
    CorePrcs& engine = renderer.engine();
    const int programs = static_cast<int>(renderer.programs().size());

    std::atomic<int> changes = 0;
    std::atomic<bool> over = false;
    std::thread changer([&] {
        for (; !over; ++changes) {
            const int next = changes % programs + 1;
            if (byPreset)
                engine.setck(engine.getbs(Property::presetState, At(next)), false);
            else
                engine.setbi(Property::loadProgram, next);
            engine.setiv(0, changes % 10 / 10.0, true);
            // The pauses vary, so that some changes happen during a fade.
            std::this_thread::sleep_for(std::chrono::milliseconds(changes % 7 * 5));
        }
    });

    constexpr sched_param asHostsDo{.sched_priority = 10};
    pthread_setschedparam(pthread_self(), SCHED_FIFO, &asHostsDo);    // ignored if the system forbids it
    const Waiting waiting(changer);
    std::vector<double> in(frames, 0.1), left(frames), right(frames);
    std::vector<double> waits;    // the longest wait during each change
    for (auto _ : state) {
        double longest = 0;
        for (const int before = changes; changes == before;) {
            longest = std::max(longest, waiting.during([&] {
                engine.prcss({.inputs = {.rows = {in.data(), in.data()}, .doubles = true},
                              .outputs = {.rows = {left.data(), right.data()}, .doubles = true},
                              .frames = frames});
            }));
            std::this_thread::sleep_for(std::chrono::microseconds(20));
        }
        waits.push_back(longest);
    }
    constexpr sched_param asBefore{};
    pthread_setschedparam(pthread_self(), SCHED_OTHER, &asBefore);
    over = true;
    changer.join();
    std::ranges::sort(waits);
    state.counters["longest_us"] = waits.back() * 1e6;
    state.counters["usual_us"] = waits[waits.size() / 2] * 1e6;
    state.counters["blockQuarter_us"] = 1e6 * frames / rate / 4;
}
BENCHMARK(WhileProgramsChange)->ArgName("byPreset")->Arg(0)->Arg(1)->Iterations(300);

// Measures the CPU time of all threads while the user goes through five programs: from each choice until the
// first block has passed through the new program.
void ChangeOfProgram(benchmark::State& state)
{
    constexpr long frames = 64;
    Renderer renderer(RESOURCES, 48000);
    std::vector<double> in(frames, 0.1), left(frames), right(frames);
    for (auto _ : state)
        for (const char* program : {"Room", "Plate", "Tube", "Leveler", "Echo"}) {
            renderer.choose(program);
            renderer.engine().prcss({.inputs = {.rows = {in.data(), in.data()}, .doubles = true},
                                     .outputs = {.rows = {left.data(), right.data()}, .doubles = true},
                                     .frames = frames});
        }
}
BENCHMARK(ChangeOfProgram)->Iterations(5)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

}
