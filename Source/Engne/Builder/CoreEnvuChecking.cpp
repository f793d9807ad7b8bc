#include "CoreEnvu.h"

#include "CoreButl.h"
#include "CoreWavs.h"
#include "DrivenFollower.h"
#include "ModelDocument.h"
#include "Report.h"

#include <cstdio>
#include <vector>

namespace {

using Points = CoreList<CoreEnvu::SORTEDLOC>;    // time constants by level

CoreAnsx sortKey(double level)
{
    return CoreButl::order(level, CoreButl::dCsortscale);
}

// Returns the point with the highest level that isn't above `level`, or the first point.
const CoreEnvu::SORTEDLOC& pointAt(const Points& points, double level)
{
    return *points[std::max(points.bnsrc(sortKey(level)) - 1, 0)];
}

}

void CoreEnvu::posts(const CoreSptr<CorePool>& pool, const CoreAnsx& model, const CoreAnsx& output,
                     const CoreEnlc& enlc, const CoreDclc& dclc, const Settling& how, CoreAnsx& text,
                     CoreSptr<CoreFsys> times)
{
    Points points;
    if (!readPoints(points, model, times ? times : std::make_shared<CoreFsys>(pool))) {
        std::printf("Error -> %s\n", model.c_str());
        return;
    }
    if (how.steadyValue != 0) {
        SORTEDLOC* highest = points[points.size() - 1];
        if (!highest || highest->x != 1) {
            highest = points.bnset(sortKey(1));
            highest->x = 1;
            highest->source = "FIXSTEADY";
        }
        highest->y = how.steadyValue;
    }
    for (int i = 0; i < points.size(); ++i) {
        const SORTEDLOC& point = *points[enlc.release ? points.size() - 1 - i : i];
        text += " - " + CoreButl::getfn(point.source, false) + formatted(" = %f ", point.x) +
                formatted("%f\n", point.y);
    }

    DrivenFollower driven(pool, dclc.exptype, enlc.rate);
    CoreEnvf& follower = driven.follower;
    CoreSrce& constant = enlc.release ? *driven.release : *driven.attack;
    follower.chrge(enlc.release);

    std::vector<double> levels(points.size() > 0 ? std::max(CoreButl::toint(enlc.secondlength * enlc.rate), 0)
                                                 : 0);
    const double samplesPerUnit = DrivenFollower::samplesPerUnit(enlc.rate, enlc.kscale);
    double elapsed = 0, steady = 0, full = 0;
    for (size_t i = 0; i < levels.size(); ++i) {
        const double level = levels[i] = follower.getou();
        DrivenFollower::settm(constant, pointAt(points, level).y * samplesPerUnit);
        follower.updte(false);
        follower.setfi(enlc.release ? 0 : 1);

        elapsed = i * (1.0 / enlc.rate);
        if (level == 1)
            full = elapsed;
        const auto reached = [&](double distance) {
            return enlc.release ? level < distance : level > 1 - distance;
        };
        if (reached(how.endLevel))
            break;
        if (steady == 0 && reached(how.steadyLevel))
            steady = elapsed;
    }
    text += formatted("Elapsed: %f - Time: ", elapsed) + formatted("%f - Steady ", steady) +
            formatted("%f\n", full);

    if (output != "0" && !CoreWvfw::exprt(output, 1, enlc.rate, levels.size(), levels.data(), nullptr, true))
        text += "NOT SAVED " + output + "\n";
}
