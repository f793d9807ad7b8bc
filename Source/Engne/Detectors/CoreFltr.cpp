/*
 * Filters a stream one sample at a time, through either a fixed third-order recursive filter or a
 * row of equal first-order sections. setty picks the path and setvl sets the coefficients and the
 * number of active sections. Both paths carry state from one call of prcss to the next, so each
 * stream needs its own object, and clear resets them together.
 */
#include "CoreFltr.h"

#include "CoreButl.h"

#include <algorithm>
#include <cmath>

namespace {

// Returns the coefficients of z^0 to z^-3 of the polynomial with the roots a, b and c.
constexpr std::array<double, 4> polynomial(double a, double b, double c)
{
    return {1, -(a + b + c), a * b + a * c + b * c, -a * b * c};
}

constexpr std::array<double, 4> zeros = polynomial(0.99572754, 0.94790649, 0.53567505);
constexpr std::array<double, 4> poles = polynomial(0.98443604, 0.83392334, 0.07568359);

}

double CoreFltz::prcss(double sample)
{
    // The leading coefficients are both 1, so the output needs just the input and state[0]. The
    // loop then shifts the state down; state[3] is never written and stays 0, which ends the
    // chain.
    const double output = CoreButl::flush(sample + state[0]);
    for (int i = 0; i < 3; ++i)
        state[i] = CoreButl::flush(zeros[i + 1] * sample - poles[i + 1] * output + state[i + 1]);
    return output;
}

CoreFltr::CoreFltr(int highestOrder) : sections(highestOrder / 2) {}

void CoreFltr::setty(int newType)
{
    if (newType == rising && !fixed)
        fixedFilter.clear();
    fixed = newType == rising;
}

void CoreFltr::setvl(double frequency, double shape, double rate, int order)
{
    const double stableFrequency = CoreButl::min__(0.499 * rate, CoreButl::max__(frequency, 0.0));
    const double k = std::tan(CoreButl::dCpi * stableFrequency / rate);
    const double v = (CoreButl::dCsqrt2 + k - shape * CoreButl::dCsqrt2) * k;

    // An odd order is rounded down: order 5 runs two sections. With none, samples pass unchanged.
    activeSections = std::clamp(order / 2, 0, static_cast<int>(sections.size()));
    scale = CoreButl::flush(1 - v);
    feedback = CoreButl::flush(1 / (1 + v));
}

double CoreFltr::prcss(double sample)
{
    if (fixed)
        return fixedFilter.prcss(sample);

    for (int i = 0; i < activeSections; ++i) {
        Section& section = sections[i];
        const double output =
            CoreButl::flush((section.lastOutput * feedback + sample - section.lastInput) * scale);
        section = {sample, output};
        sample = output;
    }
    return sample;
}

void CoreFltr::clear()
{
    std::fill(sections.begin(), sections.end(), Section());
    fixedFilter.clear();
}
