#include "CoreSpln.h"

#include "CoreButl.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

using POINT = CoreSpln::POINT;

// The basis functions of a B-spline, by the formula of Cox and de Boor. Knots are evenly spaced, and those at
// both ends are repeated `order` times.
class Basis {
public:
    Basis(int points, int order) : order(order), length(points - order + 1), weights(order + 1) {}

    double end() const { return length; }

    // Returns the weights of the control points for the curve at `place`, which must be before its end.
    // `first` receives the index of the first of these points.
    std::span<const double> at(double place, int& first)
    {
        first = static_cast<int>(place);
        std::fill(weights.begin(), weights.end(), 0.0);
        weights[order - 1] = 1;
        for (int t = 2; t <= order; ++t)
            for (int i = order - t; i < order; ++i) {
                const int k = first + i;
                weights[i] = share(place - knot(k), knot(k + t - 1) - knot(k)) * weights[i] +
                             share(knot(k + t) - place, knot(k + t) - knot(k + 1)) * weights[i + 1];
            }
        return std::span(weights).first(order);
    }

private:
    int knot(int index) const { return std::clamp(index - order + 1, 0, length); }
    static double share(double distance, int width) { return width == 0 ? 0 : distance / width; }

    const int order;
    const int length;
    std::vector<double> weights;
};

}

void CoreSpln::splne(std::span<const POINT> control, std::span<POINT> curve) const
{
    if (control.empty() || curve.empty())
        return;
    const int points = static_cast<int>(control.size());
    Basis basis(points, std::clamp(order, 1, points));

    const size_t last = curve.size() - 1;
    for (size_t i = 0; i < last; ++i) {
        int first;
        double x = 0, y = 0, z = 0;
        for (const double weight : basis.at(i * (basis.end() / last), first)) {
            const POINT& point = control[first++];
            x += weight * point.x;
            y += weight * point.y;
            z += weight * point.z;
        }
        curve[i] = {x, y, z, curve[i].freq};
    }
    const POINT& end = control.back();
    curve[last] = {end.x, end.y, end.z, curve[last].freq};
}

int CoreSpln::round(double x)
{
    return CoreButl::toint(std::ceil(x - 0.5));
}

void CoreSpln::map__(std::span<const POINT> points, std::span<POINT> grid)
{
    for (size_t i = 0; i < grid.size(); ++i)
        grid[i] = {static_cast<double>(i), 0, -1, grid[i].freq};
    for (const POINT& point : points) {
        const int place = round(point.x);
        if (place >= 0 && place < std::ssize(grid))
            calc_(point, grid[place]);
    }

    double before = 0;
    size_t gap = 0;    // index after the last value that a point has set
    for (size_t i = 0; i < grid.size(); ++i) {
        if (grid[i].z == -1)
            continue;
        const double slope = (grid[i].y - before) / (i - gap + 1);
        for (size_t k = gap; k < i; ++k) {
            grid[k].y = before + (k - gap + 1) * slope;
            grid[k].z = 0;
        }
        before = grid[i].y;
        gap = i + 1;
    }
    for (POINT& rest : grid.subspan(gap)) {
        rest.y = before;
        rest.z = 0;
    }
}

bool CoreSpln::calc_(const POINT& source, POINT& target)
{
    const double distance = std::abs(source.x - target.x);
    if (target.z != -1 && distance > target.z)
        return false;
    target.y = source.y;
    target.z = distance;
    return true;
}

void CoreSpln::fixbd(std::span<POINT> points, double fraction, int reference)
{
    std::vector<double> values(points.size());
    std::ranges::transform(points, values.begin(), &POINT::y);
    CoreButl::fixbd(values.data(), static_cast<int>(values.size()), fraction, reference);
    for (size_t i = 0; i < points.size(); ++i)
        points[i].y = values[i];
}

void CoreSpln::drwln(POINT from, POINT to, std::span<double> line)
{
    const int start = round(from.x);
    const int end = round(to.x);
    for (int x = std::max(start, 0); x < std::min<long>(end, std::ssize(line)); ++x)
        line[x] = from.y + (x - start) * (to.y - from.y) / (end - start);
}
