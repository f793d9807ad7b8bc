/*
 * Holds the formulas of the waveforms and two-input functions in two constant tables, and
 * evaluates the row that was looked up by its key. DataGfun picks the table by group and returns a
 * row; the row's xtfun wraps the inputs, calls the formula and limits the result, or skips
 * wrapping and limiting if unbounded. The formulas mix two scales: bipolar, from -1 to 1, and
 * unipolar, from 0 to 1, on which gains and powers are computed before the result is converted
 * back. Nothing here keeps state between calls; random waveforms depend on the record that the
 * caller passes.
 */
#include "CoreGfun.h"

#include "Levels.h"

namespace {

using Last = const CoreGfun::FUNEXTENSION*;

double flush(double x)
{
    return CoreButl::flush(x);
}

double larger(double a, double b)    // returns b if either is NaN
{
    return CoreButl::max__(a, b);
}

double smaller(double a, double b)
{
    return CoreButl::min__(a, b);
}

// Waveforms

double triangle(double x)
{
    // The outer quarters fold back, so the wave is 0 at both ends of the cycle: 0.75 gives 2 - 1.5
    // = 0.5, just as 0.25 does.
    if (x > 0.5)
        return 2 - 2 * x;
    return x < -0.5 ? -2 - 2 * x : 2 * x;
}

// A step is 2 / count wide in phase and equally high. For a count of 4, phase 0.3 gives floor(0.6)
// * 0.5 = 0, and 0.6 gives floor(1.2) * 0.5 = 0.5.
template <int count>
double steps(double phase, double, Last)
{
    return std::floor(phase * (count / 2.0)) * (2.0 / count);
}

// Halves the step height and shifts the result up by 0.5: for a count of 4, phase -1 gives -2 *
// 0.25 + 0.5 = 0, and phase 0.6 gives 0.75.
template <int count>
double positiveSteps(double phase, double, Last)
{
    return std::floor(phase * (count / 2.0)) * (1.0 / count) + 0.5;
}

// Hashes the number, so a sequence can be repeated from its seed. The last shift leaves 31 bits,
// from 0 to 2147483647, which the scaling maps onto -1 to 1 with both ends included.
double randomValue(uint64_t number)
{
    uint64_t bits = (number + 1) * 0x9e3779b97f4a7c15;
    bits = (bits ^ (bits >> 30)) * 0xbf58476d1ce4e5b9;
    bits = (bits ^ (bits >> 27)) * 0x94d049bb133111eb;
    return static_cast<double>((bits ^ (bits >> 31)) >> 33) * (2.0 / 2147483647) - 1;
}

// Holds the last value until the phase enters another step, then draws one from `last->number`, so
// `last` can't be null. For a count of 4 a step is 1/8 wide: from 0.26 to 0.30 both floors are 2
// and the value stays; at 0.38 the floor is 3 and a value is drawn. The draw repeats the old value
// if the caller hasn't changed the number.
template <int count>
double randomSteps(double phase, double, Last last)
{
    constexpr int stepsInHalfCycle = 2 * count;
    return std::floor(stepsInHalfCycle * phase) == std::floor(stepsInHalfCycle * last->phase)
               ? last->value
               : randomValue(last->number);
}

// Functions of two inputs

double decibelsAt(double x)    // returns the decibels of a gain that is given on the bipolar scale
{
    return decibelsOf(toUnipolar(x));
}

double levelOf(double x)    // returns decibelsAt(x) on a scale from -1 (dCdbmin) to 1 (0 dB)
{
    return toBipolar((decibelsAt(x) - CoreButl::dCdbmin) * CoreButl::dCdbfact);
}

double unipolarRatio(double a, double b)
{
    // A `b` of -1 is 0 on the unipolar scale, and must not be divided by.
    return toUnipolar(b) == 0 ? 0 : toUnipolar(a) / toUnipolar(b);
}

// Replaces a divisor of 0. In "gainpad+" with b at 1 the numerator is 0 as well, so the quotient
// becomes 0 instead of NaN.
double orOne(double divisor)
{
    return divisor == 0 ? 1 : divisor;
}

double roomAbove(double b)
{
    return orOne(1 - toUnipolar(b));
}

// Bends on the unipolar scale, where a positive exponent keeps both ends in place: position 0 with
// exponent 2 becomes 0.5 ^ 2 = 0.25, which is -0.5 on the bipolar scale.
double bent(double position, double exponent)
{
    return toBipolar(std::pow(toUnipolar(position), exponent));
}

double warp(double a, double b)
{
    const double size = std::fabs(a);
    // The branches meet at 1 or -1 where |a| equals |b|. With b at 0.5, a size of 0.25 gives -0.5
    // / -0.75 = 0.67, and a size of 0.8 gives 0.5 / 0.8 = 0.625. For inputs within -1 to 1 the
    // divisor size - 1 can't be 0 here, since size is below |b|.
    if (size < b)
        return (b - 1) / (size - 1);
    return -size > b ? (b + 1) / (size - 1) : b / size;
}

// Rounds its first argument down to a grid set by the second, so the table row passes b before a.
// With a at 0.25 there are 4 steps, and b at 0.3 becomes floor(0.65 * 4) / 4 = 0.5, which is 0 on
// the bipolar scale.
double quantized(double b, double a)
{
    const double count = std::floor(16 * a);
    return toBipolar(std::floor(toUnipolar(b) * count) / count);
}

// A fader's curve from 0 to 1: an exponential, plus a linear part so that it begins at 0.
double logLinear(double x, double range)
{
    const double bend = decibelsOf(-0.5 * range) * range;
    const double slope = 0.05 * bend;
    // This is the exponential's value at x = 0, so the linear part cancels it there, and vanishes
    // at x = 1, where the result is 1. With a range of -40, slope is about -52 and bottom 0.0025,
    // and x = 0.5 gives -0.00125 + 0.05 = 0.049. A slope of 0 leaves the straight line x.
    const double bottom = flush(slope) == 0 ? 1 : std::pow(10, bend * (0.05 * 0.05));
    const double fromTop = x - 1;
    return bottom * fromTop + gainOf(-(slope * fromTop));
}

// Joins two curves at 0: the upper one runs from 0 to 1, and the lower one is shifted down by 1 to
// run from -1 to 0. Below -1 the result is `a` itself, which continues the lower curve without a
// jump.
double logLinearBothSides(double a, double upperRange, double lowerRange)
{
    if (a >= 0)
        return logLinear(a, upperRange);
    const double lower = a + 1;
    return (lower < 0 ? lower : logLinear(lower, lowerRange)) - 1;
}

// Converts a gain to the scale of a program's trims: -1 is silence, and 1 is 96.32 dB.
double stored(double gain)
{
    constexpr double lowest = 1.5275660582380732e-5;    // -96.32 dB
    // A gain so small that flush makes it 0 is stored as exactly -1. A gain of 1 gives about
    // -0.99997, and a gain of about 65464 gives 1.
    return flush(lowest * gain) == 0 ? -1 : flush(-1 + gain * (2 * lowest));
}

double moveToMiddle(double a, double b)
{
    const double side = a >= b ? -1 : 1;
    const double distance = flush(a * (0.5 * side) + 0.5);
    const double room = flush(b * (0.5 * side) + 0.5);
    return side * toBipolar(0.5 * (distance / room));
}

// Scales each half towards or away from its own end, and leaves `a` unchanged at b = 0. With b at
// 0.5, an `a` of -0.5 becomes 0.5 * 0.75 = 0.375, or -0.25 bipolar, and 0.5 becomes 0.25.
double symmetricDeform(double a, double b)
{
    const double position = toUnipolar(a);
    return position > 0.5 ? toBipolar((2 * position - 2) * toUnipolar(b) + 1)
                          : toBipolar(2 * position * toUnipolar(b));
}

constexpr double pi = CoreButl::dCpi;
constexpr double faderRange = -46.02059991327962;    // decibels of a gain of 0.005

// A cycle runs from -1 to 1, hence the factor pi in the sines. An unknown key gets the first row,
// so reordering the table changes that fallback.
constexpr CoreGfun waveforms[] = {
    {"Sine", "Sine", [](double a, double, Last) { return std::sin(pi * a); }},
    {"+Sine", "Positive Sine", [](double a, double, Last) { return std::sin(pi * a) * 0.5 + 0.5; }},
    {"Square", "Square", [](double a, double, Last) { return signOf(a); }},
    {"+Squar", "Positive Square", [](double a, double, Last) { return signOf(a) * 0.5 + 0.5; }},
    {"Triang", "Triangle", [](double a, double, Last) { return triangle(a); }},
    {"+Trian", "Positive Triangle", [](double a, double, Last) { return triangle(a) * 0.5 + 0.5; }},
    {"Rise S", "Rising Sawtooth", [](double a, double, Last) { return a; }},
    {"+Rise", "Positive Rising Sawtooth", [](double a, double, Last) { return a * 0.5 + 0.5; }},
    {"Fall S", "Falling Sawtooth", [](double a, double, Last) { return -a; }},
    {"+Fall", "Positive Falling Sawtooth", [](double a, double, Last) { return 0.5 - a * 0.5; }},
    {"3 Step", "3 Step", steps<3>},
    {"+3 Ste", "Positive 3 Step", positiveSteps<3>},
    {"4 Step", "4 Step", steps<4>},
    {"+4 Ste", "Positive 4 Step", positiveSteps<4>},
    {"5 Step", "5 Step", steps<5>},
    {"+5 Ste", "Positive 5 Step", positiveSteps<5>},
    {"6 Step", "6 Step", steps<6>},
    {"+6 Ste", "Positive 6 Step", positiveSteps<6>},
    {"7 Step", "7 Step", steps<7>},
    {"+7 Ste", "Positive 7 Step", positiveSteps<7>},
    {"8 Step", "8 Step", steps<8>},
    {"+8 Ste", "Positive 8 Step", positiveSteps<8>},
    {"10 Ste", "10 Step", steps<10>},
    {"+10 St", "Positive 10 Step", positiveSteps<10>},
    {"12 Ste", "12 Step", steps<12>},
    {"+12 St", "Positive 12 Step", positiveSteps<12>},
    {"Ramp", "Ramp", [](double a, double, Last) { return a; }},
    {"3 Rand", "3 Rand", randomSteps<3>},
    {"4 Rand", "4 Rand", randomSteps<4>},
    {"5 Rand", "5 Rand", randomSteps<5>},
    {"8 Rand", "8 Rand", randomSteps<8>},
    {"10 Ran", "10 Ran", randomSteps<10>},
    {"12 Ran", "12 Ran", randomSteps<12>},
};

// Some rows limit b themselves, such as "a-boundedb". That has an effect only in unbounded
// evaluation, because xtfun otherwise wraps b into -1 to 1 first.
constexpr CoreGfun combinations[] = {
    {"a", [](double a, double, Last) { return a; }},
    {"Db(a)-Db(b)", [](double a, double b, Last) { return levelOf(a) - levelOf(b); }},
    {"ScaleDb a to b",
     [](double a, double b, Last) {
         // The range shrinks from dCdbmin at b = -1 to 0 dB at b = 1. Input a then runs from the
         // bottom of that range up to 0 dB, so a = 1 gives 1 for every b.
         const double range = CoreButl::dCdbmin - toUnipolar(b) * CoreButl::dCdbmin;
         return toBipolar(gainOf(range - toUnipolar(a) * range));
     }},
    {"a+b", [](double a, double b, Last) { return a + b; }},
    {"a-b", [](double a, double b, Last) { return a - b; }},
    {"(a+b)/2", [](double a, double b, Last) { return (a + b) * 0.5; }},
    {"a/2+b", [](double a, double b, Last) { return a * 0.5 + b; }},
    {"a/4+b/2", [](double a, double b, Last) { return a * 0.25 + b * 0.5; }},
    {"(a+2b)/3", [](double a, double b, Last) { return (a + 2 * b) * 0.33333333333333; }},
    {"a*b", [](double a, double b, Last) { return a * b; }},
    {"-a*b", [](double a, double b, Last) { return -(a * b); }},
    {"a*10^b", [](double a, double b, Last) { return std::pow(10, b) * a; }},
    {"|a+b|", [](double a, double b, Last) { return std::fabs(a + b); }},
    {"|a-b|", [](double a, double b, Last) { return std::fabs(a - b); }},
    {"min(a,b)", [](double a, double b, Last) { return smaller(a, b); }},
    {"max(a,b)", [](double a, double b, Last) { return larger(a, b); }},
    {"Quantize b to a", [](double a, double b, Last) { return quantized(b, a); }},
    {"b/(1-a)", [](double a, double b, Last) { return b / (1 - a); }},
    {"(a+b)^2", [](double a, double b, Last) { return (a + b) * (a + b); }},
    {"sin(a+b)", [](double a, double b, Last) { return std::sin((a + b) * pi); }},
    {"cos(a+b)", [](double a, double b, Last) { return std::cos((a + b) * pi); }},
    {"tri(a+b)", [](double a, double b, Last) { return triangle(a + b); }},
    {"warp(a,b)", [](double a, double b, Last) { return warp(a, b); }},
    {"a AND b", [](double a, double b, Last) { return a > 0 && b > 0 ? 1.0 : 0.0; }},
    {"a OR b", [](double a, double b, Last) { return a > 0 || b > 0 ? 1.0 : 0.0; }},
    {"ramp(f=a+b)", [](double a, double b, Last) { return (a + b) * 25; }},
    {"ramp(f=a-b)", [](double a, double b, Last) { return (a - b) * 25; }},
    {"ramp(f=(a+b)/4)", [](double a, double b, Last) { return (a + b) * 6.25; }},
    {"ramp(f=a*b)", [](double a, double b, Last) { return a * 25 * b; }},
    {"ramp(f=-a*b)", [](double a, double b, Last) { return a * -25 * b; }},
    {"ramp(f=a*10^b)", [](double a, double b, Last) { return a * 25 * std::pow(10, b); }},
    {"Diode(a-b)", [](double a, double b, Last) { return larger(a - b, 0); }},
    {"Diode(a-b+.5)", [](double a, double b, Last) { return larger(a - b + 0.5, 0); }},
    {"Diode(a-b-.5)", [](double a, double b, Last) { return larger(a - b - 0.5, 0); }},
    {"Diode(a-b+.25)", [](double a, double b, Last) { return larger(a - b + 0.25, 0); }},
    {"a(*unipolar)b", [](double a, double b, Last) { return toBipolar(toUnipolar(a) * toUnipolar(b)); }},
    {"a(/unipolar)b", [](double a, double b, Last) { return toBipolar(unipolarRatio(a, b)); }},
    {"Db(a)", [](double a, double, Last) { return levelOf(a); }},
    {"gainpad+",
     [](double a, double b, Last) {
         // Numerator and divisor are both negative for b below 1. With b at 0 the boost is 6.02
         // dB, a gain of 2; a at 0 gives (1 - 1.414) / (1 - 2) = 0.414, or -0.17 bipolar.
         const double boost = -decibelsAt(b);
         return toBipolar((1 - gainOf(toUnipolar(a) * boost)) / orOne(1 - gainOf(boost)));
     }},
    {"gainpad-",
     [](double a, double b, Last) {
         // Bends the opposite way to "gainpad+": with a and b at 0, (1 - 0.707) / 0.5 = 0.586, or
         // 0.17 bipolar.
         const double cut = decibelsAt(b);
         return toBipolar((1 - gainOf(cut * toUnipolar(a))) / roomAbove(b));
     }},
    {"ScaleDb(a,b)",
     [](double a, double b, Last) { return toBipolar(gainOf(decibelsAt(b) * toUnipolar(a))); }},
    {"exp(a,1/b)", [](double a, double b, Last) { return bent(a, 1 / toUnipolar(b)); }},
    {"a*unipolar(b)", [](double a, double b, Last) { return toUnipolar(b) * a; }},
    {"KernII", [](double a, double, Last) { return a; }},
    {"StoreBipolarDb", [](double a, double b, Last) { return stored(gainOf(-(decibelsAt(b) * a))); }},
    {"a(/unipolarl)b",
     [](double a, double b, Last) { return smaller(larger(toBipolar(unipolarRatio(a, b)), -1), 1); }},
    {"bipolar", [](double a, double, Last) { return toBipolar(a); }},
    {"gainpad", [](double a, double b, Last) { return toBipolar((0.5 - 0.5 * a) / roomAbove(b)); }},
    {"gainpadunip", [](double a, double b, Last) { return toBipolar((1 - a) / roomAbove(b)); }},
    {"BipolarLogSemilin",
     [](double a, double b, Last) { return a < 0 ? a : logLinear(std::fabs(a), decibelsAt(b)); }},
    {"BipolarLogLin",
     [](double a, double b, Last) {
         const double range = decibelsAt(b);
         return logLinearBothSides(a, range, range);
     }},
    {"-a(bound)b",
     [](double a, double b, Last) { return larger(-(2 * toUnipolar(a) / toUnipolar(b) - 1), -1); }},
    {"FaderLogLin",
     [](double a, double b, Last) { return logLinearBothSides(a, decibelsAt(b), faderRange); }},
    {"sign(a,b)", [](double a, double b, Last) { return a > b ? 1.0 : -1.0; }},
    {"StoreBipolarDbInv", "StoreBipolarInv",
     [](double a, double b, Last) { return stored(gainOf(decibelsAt(b) * a)); }},
    {"StoreBipolarDbHalf",
     [](double a, double b, Last) { return stored(gainOf(-(larger(a, 0) * decibelsAt(b)))); }},
    {"StoreBipolarDbHalfInv", "StoreBipolarHalfInv",
     [](double a, double b, Last) { return stored(gainOf(smaller(a, 0) * decibelsAt(b))); }},
    {"a-symmetric(b)",
     [](double a, double b, Last) {
         // Levels above 1 occur only with an unbounded b, and are mirrored by their reciprocal: b
         // = 3 is level 2 and counts as 0.5, the same as b = 0.
         const double level = toUnipolar(b);
         return a - toBipolar(level > 1 ? 1 / level : level);
     }},
    {"move b to middle", [](double a, double b, Last) { return moveToMiddle(a, b); }},
    {"a-boundedb", [](double a, double b, Last) { return a - toBipolar(smaller(toUnipolar(b), 1)); }},
    {"a-boundedsymmetric(b)",
     [](double a, double b, Last) {
         // Any b up to 1 counts as 1 here, so 1 is subtracted from a; b = 3 gives 1 / 2, which
         // subtracts 0.
         const double atLeastOne = larger(toUnipolar(b), 1);
         return a - toBipolar(1 / atLeastOne);
     }},
    {"symmetricdeform(a,b)", [](double a, double b, Last) { return symmetricDeform(a, b); }},
    {"deform(a,b)",
     [](double a, double b, Last) {
         // Only the lower half is scaled, and b = 0 leaves it unchanged because the factor is then
         // 1.
         return toUnipolar(a) > 0.5 ? a : toBipolar(toUnipolar(a) * (2 * toUnipolar(b)));
     }},
};

class Group : public KeyedTable<CoreGfun> {
public:
    // Any group other than 0 selects the functions of two inputs.
    explicit Group(int group)
        : KeyedTable(group == 0 ? std::span<const CoreGfun>(waveforms)
                                : std::span<const CoreGfun>(combinations))
    {
    }
};

}

// Both ends are kept, so 1 stays 1 instead of becoming -1. A phase of 1.5 is 1.25 unipolar, keeps
// the fraction 0.25, and returns -0.5.
double CoreGfun::wrapped(double phase)
{
    if (phase >= -1 && phase <= 1)
        return phase;
    const double position = toUnipolar(phase);
    return toBipolar(position - std::floor(position));
}

double CoreGfun::xtfun(double a, double b, const FUNEXTENSION* last, bool unbounded) const
{
    if (unbounded)
        return flush(function(a, b, last));
    // The function's result is the first argument of `larger`, which returns its second for NaN,
    // so an undefined quotient such as 0 / 0 comes out as -1.
    return flush(smaller(larger(function(wrapped(a), wrapped(b), last), -1), 1));
}

// Callers such as CoreFun_ keep the pointer after the temporary Group is gone, so it must refer to
// a row that outlives the Group.
const CoreGfun* DataGfun::getgf(int group, const CoreAnsx& key) const
{
    return Group(group).getgf(key);
}

int DataGfun::getnm(int group) const
{
    return Group(group).getnm();
}

void DataGfun::getgi(int group, std::vector<CoreAnsx>& labels, std::vector<CoreAnsx>& keys) const
{
    Group(group).getgs(labels, keys);
}
