#include "UnitTime.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

bool hasFraction(double microseconds)
{
    return microseconds != std::floor(microseconds);
}

constexpr double longest = std::numeric_limits<int>::max();    // microseconds

// UnitTime::text may write a number of samples as microseconds with a fraction. Rounding restores the number.
long samplesOf(double microseconds, int rate)
{
    if (microseconds > 0 && hasFraction(microseconds))
        return CoreButl::tolng(std::round(std::min(microseconds, longest) * rate / CoreButl::dCu));
    return CoreButl::tpfup(rate, CoreButl::toint(microseconds));
}

}

UnitTime UnitTime::read(double microseconds, int rate)
{
    UnitTime time = samplesOf(microseconds, rate);
    time.microseconds = microseconds;
    return time;
}

UnitTime UnitTime::at(int newRate, int oldRate) const
{
    if (!microseconds && (samples <= 0 || oldRate < 1))
        return samples;
    UnitTime time = read(microseconds.value_or(CoreButl::upftp(oldRate, samples)), newRate);
    time.converted = true;
    return time;
}

CoreAnsx UnitTime::text(int rate) const
{
    if (samples <= 0)
        return samples;
    const double time = CoreButl::upftp(rate, samples);
    const bool isExact = microseconds && (converted || hasFraction(*microseconds));
    const CoreAnsx text = isExact ? *microseconds : time;
    return samplesOf(text.ToDouble(), rate) == samples ? text : CoreAnsx(static_cast<long>(std::ceil(time)));
}
