#include "CoreRgfn.h"

#include "CoreButl.h"

#include <cmath>

namespace {

using Inputs = const CoreRgfn::FUNEXTENSION&;

double firstOf(std::span<const double> values)
{
    return values.empty() ? 0 : values[0];
}

double smoothing(double rate, double seconds)    // the coefficient of a one-pole smoother
{
    return std::exp(-1 / (rate * seconds));
}

double curveAt(Inputs in)    // reads a point of the curve in c, which begins at c[1]
{
    if (in.c.empty())
        return 0;
    const double position = CoreButl::max__(in.a * 1e8 / (1 / in.b), 0.0);
    double next;
    return CoreButl::envsv(position, static_cast<int>(in.c.size()), in.c.data(), 1, next, true);
}

constexpr CoreRgfn rawFunctions[] = {
    {"RSINGLE", "Raw 1 value envelope", [](Inputs in) { return smoothing(in.rate, firstOf(in.c)) - 0.5; },
     true},
    {"RMULTI", "Raw multi value envelope", curveAt, false},
    {"first(c)", "First value c", [](Inputs in) { return CoreButl::min__(std::fabs(firstOf(in.c)), 1.0); },
     true},
    {"RSINGLE(ks)", "Raw 1 value envelope ks",
     [](Inputs in) { return smoothing(in.rate, firstOf(in.c) * 1000) - 0.5; }, true},
    {"RSINGLEADD(ks)", "Raw 1+2 value envelope ks",
     [](Inputs in) {
         return smoothing(in.rate, firstOf(in.c) * 1000) - 0.5 + smoothing(in.rate, firstOf(in.d) * 1000);
     },
     true},
    {"first(c)unbound", "First value c unbound", [](Inputs in) { return std::fabs(firstOf(in.c)); }, true},
    {"first(c)bipolar", "First value c bipolar", [](Inputs in) { return firstOf(in.c); }, true},
};

}

double CoreRgfn::xtfun(const FUNEXTENSION& inputs) const
{
    const double value = function(inputs);
    return CoreButl::flush(inputs.unbounded ? value : CoreButl::min__(CoreButl::max__(value, -1.0), 1.0));
}

DataRgfn::DataRgfn() : KeyedTable(rawFunctions) {}
