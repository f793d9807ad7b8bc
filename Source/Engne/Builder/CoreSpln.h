#pragma once

#include <span>

// Calculates a smooth curve from a few points, and the values of a curve at whole numbers.
class CoreSpln {
public:
    struct POINT {
        double x = 0, y = 0;
        double z = 0;    // in a grid: distance to the point that y was copied from; −1: none yet
        int freq = 0;    // for the caller: this class doesn't change it
    };

    // Order 1 makes steps, 2 straight lines, 3 and more smooth curves.
    explicit CoreSpln(int order) : order(order) {}

    // Fills `curve` with a B-spline that begins at the first control point, ends at the last one, and passes
    // near the others. The order is reduced to the number of points if it is higher.
    void splne(std::span<const POINT> control, std::span<POINT> curve) const;

    static int round(double x);    // rounds to the nearest whole number; halves are rounded down
    // Fills a grid, whose indices are x. Each point sets the value at the nearest index, unless another point
    // is closer to this index. The other values are interpolated. They rise from 0 before the first point,
    // and are constant after the last one.
    static void map__(std::span<const POINT> points, std::span<POINT> grid);
    // Copies y to `target`, unless it already has the y of a nearer point. Returns whether y was copied.
    static bool calc_(const POINT& source, POINT& target);
    // Fades the first and last points to one level, as CoreButl::fixbd does.
    static void fixbd(std::span<POINT> points, double fraction, int reference);
    // Writes a straight line between two points into the array `line`, whose indices are x. The point `to`
    // isn't included.
    static void drwln(POINT from, POINT to, std::span<double> line);

private:
    const int order;
};
