#pragma once

#include <span>

// Turns a few measured points into a smooth curve, and curves into values on a grid of whole numbers.
class CoreSpln {
public:
    struct POINT {
        double x = 0, y = 0;
        double z = 0;    // in a grid: distance to the point that y was copied from; −1: none yet
        int freq = 0;    // free for the caller: no operation here changes it
    };

    // Order 1 makes steps, 2 straight lines, 3 and more smooth curves.
    explicit CoreSpln(int order) : order(order) {}

    // Fills `curve` with a B-spline that begins at the first control point, ends at the last one, and passes
    // near the others. The order is reduced to the number of points if it is higher.
    void splne(std::span<const POINT> control, std::span<POINT> curve) const;

    static int round(double x);    // rounds; halves go down
    // Copies the y of each point to the nearest place of the grid. If several points share a place, the
    // nearest one counts. Between these places, y is interpolated; before the first of them, y rises from 0,
    // and after the last one it is constant.
    static void map__(std::span<const POINT> points, std::span<POINT> grid);
    // Copies y to the target, unless a nearer point has set it before. Returns whether y was copied.
    static bool calc_(const POINT& source, POINT& target);
    // Fades both ends in decibels, as CoreButl::fixbd does.
    static void fixbd(std::span<POINT> points, double fraction, int reference);
    // Draws a straight line up to, but not including, the point `to`. The index of `line` is x.
    static void drwln(POINT from, POINT to, std::span<double> line);

private:
    const int order;
};
