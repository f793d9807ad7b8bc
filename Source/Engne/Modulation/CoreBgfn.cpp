#include "CoreBgfn.h"

#include "Levels.h"

namespace {

using Values = CoreBgfn::CoreFext;

// Coefficients

void none(Values&) {}

void crossfade(Values& v)    // c1 rises from 0 to 1, and c2 falls, while a rises from b to 1
{
    v.c1 = v.b == 1 || std::isnan(v.b) ? 0 : CoreButl::max__(v.a - v.b, 0.0) / CoreButl::flush(1 - v.b);
    v.c2 = 1 - v.c1;
}

void link(Values& v)
{
    v.c2 = v.a * 0.5;
    v.c1 = 1 - v.c2;
}

void polarity(Values& v)
{
    v.c1 = v.a > 0.5 ? -1 : 1;
    v.c2 = v.b > 0.5 ? -1 : 1;
}

void gains(Values& v)
{
    v.c1 = v.a;
    v.c2 = v.b;
}

void doubledGains(Values& v)
{
    v.c1 = v.a + v.a;
    v.c2 = v.b + v.b;
}

constexpr double quarterTurn = CoreButl::dCpi * 0.25;

void constantPower(double position, double& toLeft, double& toRight)
{
    const double angle = toBipolar(position) * quarterTurn;
    toLeft = (std::cos(angle) - std::sin(angle)) * (CoreButl::dCsqrt2 * 0.5);
    toRight = (std::cos(angle) + std::sin(angle)) * (CoreButl::dCsqrt2 * 0.5);
}

void panBothSides(Values& v)
{
    constantPower(v.a, v.c1, v.c2);
    constantPower(v.b, v.c3, v.c4);
}

void pan(Values& v)
{
    const double angle = quarterTurn * (1 + toBipolar(v.a));
    v.c1 = std::cos(angle) * CoreButl::dCsqrt2;
    v.c3 = std::sin(angle) * CoreButl::dCsqrt2;
}

void spread(Values& v)
{
    v.c1 = gainOf(decibelsOf(v.a) * v.b);
    v.c2 = 1 / v.c1;
}

void inverseGain(Values& v)
{
    v.c1 = v.c2 = v.a <= 0 ? 0 : 1 / v.a;
}

double padGain(double x)
{
    const double lifted = x * 1.5848931924611136;    // 4 dB above x
    return gainOf(decibelsOf(lifted) * (lifted >= 1 ? 3 : 2) - 0.010657352643109543);
}

void pads(Values& v)
{
    v.c1 = padGain(v.a);
    v.c2 = padGain(v.b);
}

void holdThenFade(Values& v)
{
    v.c1 = v.a < 0.5 ? 1 : 2 - (v.a + v.a);
    v.c2 = v.b > 0.5 ? 1 : v.b + v.b;
}

void holdThenTrim(Values& v)
{
    v.c1 = v.a < 0.5 ? 1 : (1 - (v.a + v.a)) * v.b + 1;
    v.c2 = v.a > 0.5 ? 1 : v.a + v.a;
}

double widening(double b)    // returns by how much the gain of the side signal can exceed 1
{
    return b == 0 || std::isnan(b) ? 0 : 1 / b - 1;
}

void monoToWide(Values& v)
{
    v.c1 = 1;
    v.c2 = v.a <= 0.5 ? v.a + v.a : toBipolar(v.a) * widening(v.b) + 1;
}

void stereoToWide(Values& v)
{
    v.c1 = 1;
    v.c2 = toBipolar(v.a * 0.5 + 0.5) * widening(v.b) + 1;
}

// Sets one coefficient to a gain of `factor(a)` times the decibels of b, and the other one to 1. As b is at
// most 1, a negative factor amplifies.
template <double Values::*changed, double Values::*other, double (*factor)(double a)>
void levels(Values& v)
{
    v.*changed = gainOf(factor(v.a) * decibelsOf(v.b));
    v.*other = 1;
}

double falling(double a)
{
    return 1 - (a + a);
}

double cut(double a)
{
    return -a;
}

double boost(double a)
{
    return a;
}

constexpr auto first = &Values::c1;
constexpr auto second = &Values::c2;

// Samples

struct StereoSample {
    double left, right;
};
using Formula = StereoSample (*)(const Values&, double left, double right);

template <Formula formula>
void each(const Values& values, double* left, double* right, int count)
{
    const Values local = values;    // a copy that the samples can't alias
    for (int i = 0; i < count; ++i) {
        const StereoSample result = formula(local, left[i], right[i]);
        left[i] = result.left;
        right[i] = result.right;
    }
}

StereoSample fromMidSide(double mid, double side)
{
    return {(side + mid) * 0.5, (mid - side) * 0.5};
}

double faded(const Values& v, double left, double right)
{
    return v.c2 * right + v.c1 * left;
}

StereoSample scaled(const Values& v, double left, double right)
{
    return {left * v.c1, right * v.c2};
}

StereoSample midSideScaled(const Values& v, double left, double right)
{
    return fromMidSide((right + left) * v.c1, (left - right) * v.c2);
}

constexpr CoreBgfn stereoFunctions[] = {
    {"dynamiceq", crossfade, each<[](const Values& v, double l, double r) {
         return StereoSample{faded(v, l, r), faded(v, l, r)};
     }>},
    {"stereo link", link, each<[](const Values& v, double l, double r) {
         return StereoSample{faded(v, l, r), faded(v, r, l)};
     }>},
    {"simple compressor", crossfade, each<[](const Values& v, double l, double r) {
         return StereoSample{l * v.c1, r * v.c1};
     }>},
    {"mute left", none, each<[](const Values&, double, double r) {
         return StereoSample{0, r};
     }>},
    {"mute right", none, each<[](const Values&, double l, double) {
         return StereoSample{l, 0};
     }>},
    {"cross mute left", none, each<[](const Values&, double l, double) {
         return StereoSample{0, l};
     }>},
    {"cross mute right", none, each<[](const Values&, double, double r) {
         return StereoSample{r, 0};
     }>},
    {"mono left", none, each<[](const Values&, double l, double) {
         return StereoSample{l, l};
     }>},
    {"mono right", none, each<[](const Values&, double, double r) {
         return StereoSample{r, r};
     }>},
    {"dynamiceq mute left", crossfade, each<[](const Values& v, double l, double r) {
         return StereoSample{0, faded(v, l, r)};
     }>},
    {"dynamiceq mute right", crossfade, each<[](const Values& v, double l, double r) {
         return StereoSample{faded(v, l, r), 0};
     }>},
    {"stereo phase flip", polarity, each<scaled>},
    {"stereo gain", gains, each<scaled>},
    {"stereo gain pad", doubledGains, each<scaled>},
    {"stereo pan", panBothSides, each<[](const Values& v, double l, double r) {
         return StereoSample{v.c3 * r + v.c1 * l, v.c4 * r + v.c2 * l};
     }>},
    {"pan", pan, each<[](const Values& v, double l, double r) {
         return StereoSample{l * v.c1, r * v.c3};
     }>},
    {"spread", spread, each<midSideScaled>},
    {"gain+", inverseGain, each<scaled>},
    {"mono", none, each<[](const Values&, double l, double r) {
         return StereoSample{r + l, r + l};
     }>},
    {"tessil stereo pad", pads, each<scaled>},
    {"ms stereo pan", panBothSides, each<[](const Values& v, double l, double r) {
         const double mid = r + l, side = l - r;
         return fromMidSide(v.c3 * side + v.c1 * mid, v.c4 * side + v.c2 * mid);
     }>},
    {"ms pan", pan,
     each<[](const Values& v, double l, double r) { return fromMidSide((r + l) * v.c1, (l - r) * v.c3); }>},
    {"hold gain pad", holdThenFade, each<scaled>},
    {"ms hold gain pad", holdThenFade, each<midSideScaled>},
    {"ms encoding", none, each<[](const Values&, double l, double r) {
         return StereoSample{r + l, l - r};
     }>},
    {"ms decoding", none, each<[](const Values&, double l, double r) { return fromMidSide(l, r); }>},
    {"ms swap encoding", none, each<[](const Values&, double l, double r) {
         return StereoSample{l - r, r + l};
     }>},
    {"ms swap decoding", none, each<[](const Values&, double l, double r) { return fromMidSide(r, l); }>},
    {"ms hold gain pad trim", holdThenTrim, each<midSideScaled>},
    {"ms bx", monoToWide, each<midSideScaled>},
    {"swap", none, each<[](const Values&, double l, double r) {
         return StereoSample{r, l};
     }>},
    {"s bx", stereoToWide, each<midSideScaled>},
    {"m gain", levels<first, second, falling>, each<midSideScaled>},
    {"s gain", levels<second, first, falling>, each<midSideScaled>},
    {"gain bipolar left", levels<first, second, falling>, each<scaled>},
    {"gain bipolar right", levels<second, first, falling>, each<scaled>},
    {"gain unipolar left", levels<first, second, cut>, each<scaled>},
    {"gain unipolar right", levels<second, first, cut>, each<scaled>},
    {"-gain unipolar left", levels<first, second, boost>, each<scaled>},
    {"-gain unipolar right", levels<second, first, boost>, each<scaled>},
};

}

DataBgfn::DataBgfn() : KeyedTable(stereoFunctions) {}
