#include "CorePgfn.h"

#include "Levels.h"

#include <algorithm>

namespace {

using Shape = CorePgfn::FUNEXTENSION;

// Soft limiters: the higher `shape.a`, the sharper the corner.

void exponent(Shape& shape)
{
    shape.c = 99 * shape.a + 1;
}

double arctangent(const Shape& shape, double x)
{
    return std::copysign(std::pow(std::atan(std::pow(std::fabs(x), shape.c)), 1 / shape.c), x);
}

double rational(const Shape& shape, double x)
{
    const double power = std::pow(std::fabs(x), shape.c);
    const double limited = 1 / (0.28 * power + 1 / power);    // p / (0.28 p² + 1), without overflow
    return std::copysign(std::pow(limited, 1 / shape.c), x);
}

double limitedRational(const Shape& shape, double x)
{
    return std::clamp(rational(shape, x), -1.0, 1.0);
}

// Soft knees: samples below `shape.a` stay unchanged; above it, the curve follows `function`.

using Function = double (*)(double x, double b);

template <Function function>
void startAtKnee(Shape& shape)
{
    shape.c = function(shape.a, shape.b);
}

template <Function function>
double aboveKnee(const Shape& shape, double x)
{
    return x < shape.a ? x : shape.a + function(x, shape.b) - shape.c;
}

template <Function function>
constexpr CorePgfn knee(std::string_view key)
{
    return {key, startAtKnee<function>, aboveKnee<function>};
}

double sigmoid(double x)
{
    return x / std::sqrt(x * x + 1);
}

double taylor2(double x, double)
{
    return x + x * x * x * (0.13333333333333333 * (x * x) - 0.3333333333333333);
}

double taylor4(double x, double)
{
    return x + x * x * x *
                   ((-0.05396825396825397 * (x * x) + 0.13333333333333333) * (x * x) - 0.3333333333333333);
}

double bentSigmoid(double x, double b)
{
    const double w = b * b * (x * x);
    return sigmoid(x + b * (x * x * x) * (0.5 + w * (0.375 + 0.3125 * w)));
}

// Waveshapers: samples with a magnitude up to `shape.a` stay unchanged, and others follow a Fold. That curve
// is constant above `top`, and turns upwards again below about -1.75.

struct Fold {
    double top, atTop, curvature, offset;

    double operator()(double x) const
    {
        if (x > top)
            return atTop;
        if (x > -0.08905)
            return 3.9375 * x - curvature * (x * x);
        return 0.75 * (std::pow(1.0328847 + x, 12) + x * 0.3333333333333333) - offset;
    }
};
constexpr Fold fold1{0.320018, 0.630035, 6.152, 0.75178825};
constexpr Fold fold2{0.33368644067, 0.656945180085, 5.9, 0.7522898710598781};

template <const Fold& fold>
constexpr CorePgfn waveshaper(std::string_view key)
{
    return {key, [](Shape& shape) { shape.c = fold(shape.a); },
            [](const Shape& shape, double x) {
                return std::fabs(x) <= shape.a ? x : fold(x) + shape.a - shape.c;
            }};
}

constexpr CorePgfn clippingCurves[] = {
    {"basiczoverod", exponent, arctangent},
    {"fastzoverod", exponent, rational},
    {"ceilingzoverod", exponent, limitedRational},
    {"sampled", [](Shape&) {}, [](const Shape& shape, double x) { return shape.table.at(x); }},
    knee<[](double x, double) { return std::tanh(x); }>("tanh"),
    knee<[](double x, double) { return x - x * x * x * 0.3333333333333333; }>("tanhtayl1"),
    knee<taylor2>("tanhtayl2"),
    knee<taylor2>("tanhtayl3"),
    knee<taylor4>("tanhtayl4"),
    knee<[](double x, double) { return sigmoid(x); }>("tanhmys"),
    knee<[](double x, double b) { return sigmoid(x + b * (x * x * x)); }>("tanhmus"),
    knee<[](double x, double) {
        return sigmoid(x + x * x * x * (0.008333333333333333 * (x * x) + 0.16666666666666666));
    }>("tanhmys2"),
    knee<bentSigmoid>("tanhmys3"),
    knee<[](double x, double) { return 2 / (1 + std::exp(-2 * x)) - 1; }>("tanhjuh"),
    waveshaper<fold1>("waveshaper1"),
    waveshaper<fold2>("waveshaper2"),
};

}

DataPgfn::DataPgfn() : KeyedTable(clippingCurves) {}

bool CoreSacl::setvl(const MeasuredLevels* measured)
{
    struct Point {
        double input, output;
    };
    std::vector<Point> points;
    for (int i = 0; measured && i < measured->levels(); ++i) {
        const double input = gainOf(measured->decibels(i));
        const Point point{input, measured->response(i) * input};
        if (std::isfinite(point.input) && std::isfinite(point.output))
            points.push_back(point);
    }
    std::stable_sort(points.begin(), points.end(),
                     [](const Point& a, const Point& b) { return a.input < b.input; });

    lines.clear();
    corners.clear();
    if (points.empty())
        return false;
    lines.push_back({1, 0});
    for (size_t i = 1; i < points.size(); ++i) {
        const Point from = points[i - 1], to = points[i];
        if (to.input > from.input) {
            const double slope = (to.output - from.output) / (to.input - from.input);
            lines.push_back({slope, from.output - slope * from.input});
            corners.push_back(from.input);
        }
    }
    return true;
}

double CoreSacl::at(double x) const
{
    if (lines.empty())
        return x;
    const double size = std::fabs(x);
    const Line& line = lines[std::ranges::upper_bound(corners, size) - corners.begin()];
    return signOf(x) * (CoreButl::min__(size, 1.0) * line.slope + line.offset);
}
