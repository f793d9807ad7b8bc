#pragma once

#include <algorithm>
#include <cmath>
#include <optional>

// Returns the position of a function's minimum, to the given precision. The function must have only one
// minimum. Returns nothing if the minimum is about `furthest` or more away from 0, or if the function is
// nearly flat around it (see `leastDepth`).
template <class Function>
std::optional<double> lowestPlace(Function heightAt, double furthest, double precision, double leastDepth)
{
    struct Point {
        double place, height;
    };
    const auto at = [&](double place) { return Point{place, heightAt(place)}; };

    Point left = at(-1), middle = at(0), right = at(1);
    while (std::min(left.height, right.height) < middle.height) {
        if (left.height < right.height) {
            right = middle;
            middle = left;
            left = at(middle.place - 1);
        } else {
            left = middle;
            middle = right;
            right = at(middle.place + 1);
        }
        if (std::abs(middle.place) >= furthest)
            return {};
    }
    if (std::max(left.height, right.height) - middle.height < leastDepth)
        return {};

    constexpr double goldenPart = 0.381966;    // golden section: reduces the range by a fixed factor
    while (right.place - left.place > precision) {
        const bool widerLeft = middle.place - left.place > right.place - middle.place;
        Point& nearEnd = widerLeft ? left : right;
        Point& farEnd = widerLeft ? right : left;
        const Point trial = at(std::lerp(middle.place, nearEnd.place, goldenPart));
        if (trial.height < middle.height) {
            farEnd = middle;
            middle = trial;
        } else {
            nearEnd = trial;
        }
    }
    return middle.place;
}
