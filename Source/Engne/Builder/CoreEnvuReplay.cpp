#include "CoreEnvu.h"

#include "CoreButl.h"
#include "CoreWavs.h"
#include "DrivenFollower.h"

#include <vector>

namespace {

struct ORDERSPLITTEDLOC {
    CoreAnsx key;
    CoreEnvu::SPLITLOC segment;
};
using Segments = CoreList<ORDERSPLITTEDLOC>;

// Returns the last segment that begins at or before `place`. If there is none, returns the first segment.
const CoreEnvu::SPLITLOC& segmentAt(const Segments& segments, double place)
{
    return segments[std::max(segments.bnsrc(CoreButl::order(place, 0)) - 1, 0)]->segment;
}

// How segments are sorted. Times are in units of 1000 seconds, like those that the follower reports.
enum class Order { byTime, byLevel };

bool replay(Order order, const CoreSptr<CorePool>& pool, const CoreAnsx& path, const CoreEnvu::CoreEnlc& enlc,
            int type, int count, const CoreArry<CoreEnvu::SPLITLOC>& fitted, double step)
{
    const bool byTime = order == Order::byTime;
    Segments segments;
    for (const CoreEnvu::SPLITLOC& segment : fitted)
        if (segment.valid) {
            const double place = byTime ? segment.tstart * CoreEnvf::dCksfactor : segment.ystart;
            segments.bnset(CoreButl::order(place, 0))->segment = segment;
        }
    if (segments.size() == 0 || count <= 0)
        return true;

    DrivenFollower driven(pool, type, enlc.rate);
    CoreEnvf& follower = driven.follower;
    CoreSrce& constant = enlc.release ? *driven.release : *driven.attack;
    const CoreSrce& timeSpent = *driven.sources->getsc(enlc.release ? "ERT1" : "EAT1");
    const auto takeTimeOf = [&](const CoreEnvu::SPLITLOC& segment) {
        DrivenFollower::settm(constant, segment.utime / CoreButl::dCu * enlc.rate);
    };
    takeTimeOf(segments[0]->segment);
    follower.chrge(enlc.release);

    // Duration of each value in microseconds, at least that of one sample.
    const double valueLength = std::max(step > 0 ? step : enlc.period, CoreButl::dCu / enlc.rate);
    std::vector<double> values(count);
    int last = -1;
    for (int i = 0; i < count; ++i) {
        if (byTime) {
            const double place = toUnipolar(timeSpent.getvl());
            follower.updte(false);
            takeTimeOf(segmentAt(segments, place));
        } else {
            takeTimeOf(segmentAt(segments, follower.getou()));
            follower.updte(false);
        }
        follower.setfi(enlc.release ? 0 : 1);

        // Each value is set by the first sample in its time span. The sample also sets the next value, in
        // case no sample falls into the next time span.
        const long microseconds = i * 1'000'000L / enlc.rate;
        const int value = CoreButl::toint(microseconds / valueLength);
        if (value <= last)
            continue;
        values[value] = follower.getou();
        if (value + 1 < count)
            values[value + 1] = values[value];
        last = value;
    }
    return CoreWvfw::exprt(path, 1, enlc.rate, last, values.data(), nullptr, true);
}

}

bool CoreEnvu::rcnst(const CoreSptr<CorePool>& pool, const CoreAnsx& path, const CoreEnlc& enlc,
                     const CoreDclc& dclc, int count, const CoreArry<SPLITLOC>& segments, double step)
{
    return replay(Order::byTime, pool, path, enlc, dclc.exptype, count, segments, step);
}

bool CoreEnvu::rcnsv(const CoreSptr<CorePool>& pool, const CoreAnsx& path, const CoreEnlc& enlc,
                     const CoreDclc& dclc, int count, const CoreArry<SPLITLOC>& segments, double step)
{
    return replay(Order::byLevel, pool, path, enlc, dclc.exptype, count, segments, step);
}
