#include "CoreEnvu.h"

#include "CoreButl.h"
#include "CoreDysm.h"
#include "CoreWvfr.h"

#include <algorithm>
#include <numeric>

namespace {

using SPLITLOC = CoreEnvu::SPLITLOC;
using Splitting = CoreEnvu::Splitting;

constexpr int followerAlone = 36;    // type of the follower in bisn2 and bisn3

void setTime(CoreEnvf& follower, int rate, int time, bool falling)
{
    const long samples = CoreButl::tpfup(rate, time);
    follower.setvl(falling ? 0 : samples, 0, falling ? samples : 0, 0, false);
}

void startAlone(CoreEnvf& follower, int rate, int time, bool falling)
{
    follower.setvl({.exponent = followerAlone, .rate = static_cast<double>(rate)});
    setTime(follower, rate, time, falling);
    follower.chrge(falling);
}

double run(CoreEnvf& follower, int rate, int duration, bool falling)
{
    for (int i = 0;; ++i) {
        follower.updte(false);
        follower.setfi(falling ? 0 : 1);
        if (CoreButl::toint(i * (1.0 / rate) * CoreButl::dCu) >= duration)
            return follower.getou();
    }
}

// Returns the level at which a segment ends. These levels are evenly spaced from one margin to the other.
double targetOf(int segment, const Splitting& how)
{
    const double top = 1 - how.topMargin;
    if (how.segments == 1)
        return how.falling ? how.bottomMargin : top;
    const double way = segment * (top - how.bottomMargin) * (1.0 / (how.segments - 1));
    return how.falling ? top - way : how.bottomMargin + way;
}

void layOut(CoreArry<SPLITLOC>& segments, std::span<const double> values, double microsecondsPerValue,
            const Splitting& how)
{
    double start = how.startLevel >= 0 ? how.startLevel : how.falling;
    double time = 0;
    int place = 0;
    for (int i = 0; i < how.segments; ++i) {
        SPLITLOC& segment = segments[i];
        segment.ystart = start;
        segment.target = segment.yend = start = targetOf(i, how);

        segment.istart = place;
        while (place < std::ssize(values) &&
               !(how.falling ? values[place] < segment.target : values[place] > segment.target))
            ++place;
        segment.iend = place;

        segment.ulength = CoreButl::toint((segment.iend - segment.istart) * microsecondsPerValue);
        segment.duration = segment.ulength / CoreButl::dCu;
        segment.tstart = time;
        segment.tend = time += segment.duration;
    }
}

CoreSptr<CoreEnvf> followerAt(double level, const CoreSptr<CorePool>& pool, int type, int rate, int time,
                              bool falling)
{
    auto follower = std::make_shared<CoreEnvf>(pool);
    follower->setvl({.exponent = type, .rate = static_cast<double>(rate)});
    setTime(*follower, rate, time, falling);
    follower->chrgv(level);
    return follower;
}

struct Range {
    int shortest, longest;    // microseconds
};

struct Trial {
    CoreSptr<CoreEnvf> follower;    // state of the follower at the end of the segment
    int time = 0;                   // microseconds
    double level = 0, error = 0;
    int halvings = 0;
    bool settled = false;    // whether further trials would give the same time
};

// Searches by bisection for the time with which the follower reaches the target at the end of the segment.
Trial fit(const CoreEnvf& start, double target, int duration, Range times, int rate, const Splitting& how)
{
    int last = -1;
    for (int halvings = 0;; ++halvings) {
        Trial trial{std::make_shared<CoreEnvf>(start), std::midpoint(times.shortest, times.longest)};
        trial.level = CoreEnvu::bisnc(rate, trial.time, duration, how.falling, *trial.follower);
        trial.error = std::abs(trial.level - target);
        trial.halvings = halvings;
        trial.settled = trial.time == last;
        if (trial.settled || halvings > how.iterationLimit || !(trial.error >= how.tolerance))
            return trial;

        const bool tooSlow = how.falling ? trial.level >= target : !(trial.level > target);
        (tooSlow ? times.longest : times.shortest) = trial.time;
        last = trial.time;
    }
}

// Returns the result for an empty segment, during which the follower doesn't change.
Trial standing(const CoreSptr<CoreEnvf>& follower, double target)
{
    const double level = follower->getou();
    return {.follower = follower, .level = level, .error = std::abs(level - target)};
}

CoreAnsx report(const SPLITLOC& segment, int index, const Trial& trial, int ticks)
{
    const auto part = [](const char* label, auto value) {
        if constexpr (std::is_same_v<decltype(value), double>)
            return label + CoreDysm::prtvl(value);
        else
            return CoreAnsx(label) + value;
    };
    const CoreAnsx way = part(" - tStart: ", segment.tstart) + part(" - yStart: ", segment.ystart) +
                         part(" - tEnd: ", segment.tstart + segment.duration) +
                         part(" - yEnd: ", segment.yend);
    if (segment.valid)
        return part(" - !VALID: ", segment.utime) + part(" - Elem: ", index) + way +
               part(" - err: ", trial.error) + part(" - tic: ", ticks) + part(" - it: ", trial.halvings) +
               "\n";
    return part(" - ERROR: ", segment.utime) + part(" - Elem: ", index) +
           part(" - Discarded error: ", trial.error) + part(" - ticks: ", ticks) + way + "\n";
}

}

void CoreEnvu::split(const CoreSptr<CorePool>& pool, std::span<const double> values, int rate,
                     double microsecondsPerValue, const Splitting& how, CoreArry<SPLITLOC>& segments,
                     CoreAnsx& text)
{
    segments.init_(static_cast<unsigned>(std::max(how.segments, 0)));
    if (segments.empty())
        return;
    layOut(segments, values, microsecondsPerValue, how);

    const double length = values.size() * microsecondsPerValue;
    const int longest = CoreButl::toint(how.falling ? length : 10 * std::trunc(length));

    auto follower =
        followerAt(segments[0].ystart, pool, how.exptype, rate, CoreButl::toint(length), how.falling);
    for (int i = 0; i < how.segments; ++i) {
        SPLITLOC& segment = segments[i];
        Trial fitted = segment.ulength > 0 ? fit(*follower, segment.yend, segment.ulength,
                                                 {segment.istart, longest}, rate, how)
                                           : standing(follower, segment.yend);
        if (fitted.settled)    // reports the maximum number of trials, although the search stopped earlier
            fitted.halvings = how.iterationLimit + 1;
        follower = fitted.follower;
        segment.utime = fitted.time;
        segment.yend = fitted.level;

        const int ticks = CoreButl::toint(segment.duration * CoreButl::dCu * (1 / microsecondsPerValue));
        segment.valid = fitted.error <= how.maximumError && ticks >= how.minimumTicks;
        text += report(segment, i, fitted, ticks);

        if (i + 1 == how.segments)
            return;
        SPLITLOC& next = segments[i + 1];
        next.ystart = segment.yend;
        if (!segment.valid) {    // merges this segment with the next one
            next.ystart = segment.ystart;
            next.tstart = segment.tstart;
            next.ulength += segment.ulength;
            next.duration += segment.duration;
        }
    }
}

void CoreEnvu::split(const CoreSptr<CorePool>& pool, CoreArry<SPLITLOC>& elements, const CoreEnlc& setup,
                     const CoreDclc& detector, CoreAnsx& log)
{
    if (elements.empty())
        return;
    double time = 0;
    for (SPLITLOC& element : elements) {
        element.tstart = time;
        element.tend = time += element.duration;
    }

    const Splitting how{.falling = setup.release};
    const int longest =
        CoreButl::toint(CoreButl::dCu * (setup.release ? setup.secondlength : setup.tonelength));
    double level = elements[0].ystart;
    auto follower = followerAt(level, pool, detector.exptype, setup.rate, longest, setup.release);
    for (unsigned i = 0; i < elements.size(); ++i) {
        SPLITLOC& element = elements[i];
        const int duration = CoreButl::toint(element.duration * CoreButl::dCu);
        const Trial fitted = fit(*follower, element.yend, duration, {0, longest}, setup.rate, how);
        follower = fitted.follower;
        element.valid = true;
        element.utime = fitted.time;
        element.ystart = level;
        element.yend = level = fitted.level;
        log += report(element, static_cast<int>(i), fitted, duration);
    }
}

void CoreEnvu::split(const CoreAnsx& path, int microsecondsPerValue, const Splitting& how,
                     CoreArry<SPLITLOC>& segments, CoreAnsx& text) const
{
    CoreWvfr reader(archive);
    reader.open_(path, true);
    CoreWave samples(pool, reader.getdr(true), 2);
    const long count = reader.getdt(samples.getdm(), samples.getwv(0), samples.getwv(1));
    split(pool, {samples.getwv(0), static_cast<size_t>(count)}, reader.getrr(), microsecondsPerValue, how,
          segments, text);
}

double CoreEnvu::bisnc(int rate, int time, int duration, bool falling, CoreEnvf& follower)
{
    setTime(follower, rate, time, falling);
    return run(follower, rate, duration, falling);
}

double CoreEnvu::bisn3(int rate, int time, int duration, bool falling, CoreEnvf& follower)
{
    startAlone(follower, rate, time, falling);
    return run(follower, rate, duration, falling);
}

double CoreEnvu::bisn2(int rate, int time, double level, bool falling, CoreEnvf& follower)
{
    startAlone(follower, rate, time, falling);
    double last = -1;
    for (int i = 0;; ++i) {
        follower.updte(false);
        follower.setfi(falling ? 0 : 1);
        const double output = follower.getou();
        // The first update has no sample yet, so its output doesn't show whether the level has stopped
        // changing.
        const bool stands = output == last && i > 1;
        if ((falling ? output < level : output > level) || stands)
            return static_cast<double>(i) / rate;
        last = output;
    }
}

void CoreEnvu::crop_(CoreArry<double>& values, double low, double high)
{
    for (double& value : values)
        value = low + value * (high - low);
}
