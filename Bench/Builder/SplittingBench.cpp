#include "CoreButl.h"
#include "CoreEnvf.h"
#include "CoreEnvu.h"
#include "Ratio.h"

#include <cmath>
#include <vector>

// Compares splitting a response of ten seconds into segments to one run of a follower over the response. For
// each segment, a search runs a follower several times. So the ratio is about the number of runs for a
// segment: 5,002 if the search reaches its iteration limit.

namespace {

constexpr int rate = 48000;
constexpr int seconds = 10;

void splitting(benchmark::State& state)
{
    std::vector<double> response(seconds * rate);
    for (size_t i = 0; i < response.size(); ++i)
        response[i] = std::exp(-8.0 * i / response.size());
    const auto pool = std::make_shared<CorePool>();
    const CoreEnvu::Splitting how{
        .segments = 10, .bottomMargin = 0.001, .falling = true, .maximumError = 1, .tolerance = 0};

    reportRatio(
        state,
        [&] {
            CoreArry<CoreEnvu::SPLITLOC> segments;
            CoreAnsx text;
            CoreEnvu::split(pool, response, rate, CoreButl::dCu / rate, how, segments, text);
        },
        [&] {
            CoreEnvf follower(pool);
            follower.setvl({.exponent = how.exptype, .rate = rate});
            const double last = CoreEnvu::bisnc(rate, 1'000'000, seconds * 1'000'000, true, follower);
            benchmark::DoNotOptimize(last);
        });
}

BENCHMARK(splitting)->Iterations(3);

}
