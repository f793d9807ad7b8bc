/*
 * Resolves a text to either a fixed number or a modulation source, and keeps the scale that goes
 * with it.
 */
#include "CoreParm.h"

// The argument `sources` has been moved from when `source` is looked up, hence `this->sources`.
CoreParm::CoreParm(double lowerBound, double upperBound, CoreSptr<DataSrce> sources)
    : lowerBound(lowerBound), upperBound(upperBound), scaleUpper(lowerBound), sources(std::move(sources)),
      source(this->sources->getsc("")), scaleLower(lowerBound)
{
}

void CoreParm::setsr(const CoreAnsx& newText, double newScaleLower, double newScaleUpper)
{
    text = newText;
    active = sources->isact(text);
    constant = !sources->isils(text);
    if (constant) {
        constantValue = text.ToDouble();
        source.reset();
    } else {
        source = sources->getsc(text);
    }
    scaleLower = newScaleLower;
    scaleUpper = newScaleUpper;
    span = CoreButl::flush(scaleUpper - scaleLower);
}

CoreAnsx CoreParm::getsa() const
{
    // A number comes back with ten decimals, not as typed: "0.5" returns as "0.5000000000".
    return constant ? CoreAnsx().sprintf("%10.10f", constantValue) : text;
}
