#include "CoreDlyx.h"
#include "Ratio.h"

#include <cmath>

namespace {

constexpr int rate = 48000, period = 48;

// A plain delay line with linear interpolation between two samples.
struct Plain {
    std::vector<double> ring = std::vector<double>(rate);
    int at = 0;

    double run(double sample, double delay)
    {
        ring[at] = sample;
        const int whole = static_cast<int>(delay);
        const auto back = [&](int samples) {
            const int place = at - samples;
            return ring[place < 0 ? place + rate : place];
        };
        const double delayed = std::lerp(back(whole), back(whole + 1), delay - whole);
        at = at + 1 < rate ? at + 1 : 0;
        return delayed;
    }
};

// Compares a program's delay effect to two plain delay lines, on a second of sound. The arguments are whether
// an LFO changes the delay time, and the length of the effect's fades in microseconds.
void Delayer(benchmark::State& state)
{
    const double depth = state.range(0) ? 1 : 0;
    const auto sources = std::make_shared<DataSrce>();
    const auto lfo = sources->getsc("LFO1");
    CoreDlyx delayer(std::make_shared<CorePool>(), sources, sources->getsc("DELAYER1"));
    delayer.setvl({.delay = 20000, .delayname = "LFO1", .fadein = state.range(1)}, rate);
    Plain lines[2];
    const auto moves = [=](int i) { return depth * std::sin(2 * CoreButl::dCpi * i / rate); };

    double sum = 0;
    reportRatio(
        state,
        [&] {
            for (int i = 0; i < rate; ++i) {
                if (i % period == 0) {
                    lfo->setvl(moves(i));
                    delayer.updte(rate, 120);
                }
                double left = i % 100 * 0.01, right = left;
                delayer.prcss(left, right);
                sum += left + right;
            }
        },
        [&] {
            double delay = 0;
            for (int i = 0; i < rate; ++i) {
                if (i % period == 0)
                    delay = 480 + 470 * moves(i);
                for (Plain& line : lines)
                    sum += line.run(i % 100 * 0.01, delay);
            }
        });
    benchmark::DoNotOptimize(sum);
}
BENCHMARK(Delayer)
    ->ArgNames({"moves", "fade"})
    ->Args({0, 2000})
    ->Args({1, 2000})
    ->Args({1, 10000})
    ->Iterations(50);

}
