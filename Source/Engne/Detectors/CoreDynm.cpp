#include "CoreDynm.h"

#include "Levels.h"

namespace {

constexpr short steepestCurve = 8;
constexpr double highestExpansion = 96.32;    // decibels

}

CoreDynm::CoreDynm(const CoreSptr<DataSrce>& sources, CoreSptr<CoreSrce> output)
    : threshold(-1, 1, sources), input(-1, 1, sources), ratio(-1, 1, sources), output(std::move(output))
{
}

void CoreDynm::setvl()
{
    active = false;
    setvl({});
}

void CoreDynm::setvl(const Settings& settings)
{
    edited = settings;
    if (edited.curve)
        edited.curve = std::min(*edited.curve, steepestCurve);
    applied = edited;

    threshold.setsr(applied.thresholdname, -1, 1);
    input.setsr(applied.inputname, -1, 1);
    ratio.setsr(applied.rationame, -1, 1);
    active = active || input.actve();
}

void CoreDynm::updte()
{
    if (!active) {
        output->setvl(-1);
        return;
    }
    const double above = decibelsOf(toUnipolar(input.getvl())) - decibelsOf(toUnipolar(threshold.getvl()));
    output->setvl(above > 0 ? toBipolar(gainAbove(above)) : 1);
}

double CoreDynm::gainAbove(double decibels) const
{
    const double counted = std::min(decibels, applied.rangelimit);
    if (counted == 0)
        return gainOf(applied.gainpad);

    double slope = ratio.getvl();
    if (applied.curve) {
        const double rest = applied.rangelimit > 0 ? 1 - counted / applied.rangelimit : 1;
        slope += (1 - slope) * std::pow(rest, std::max<short>(*applied.curve, 1));
    }
    if (!applied.expander)
        return gainOf((slope - 1) * counted + applied.gainpad);
    return gainOf(std::min((1 / slope - 1) * counted + applied.gainpad, highestExpansion));
}
