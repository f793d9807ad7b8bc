#pragma once

#include <span>

// Turns a few measured points into a smooth curve, and curves into values on a grid of whole numbers.
class CoreSpln {
public:
    struct POINT {
        double x = 0, y = 0;
        double z = 0;    // on a grid: how far off the point lay that gave y, -1 when none did
        int freq = 0;    // the owner's; no operation here touches it
    };

    explicit CoreSpln(int order) : order(order) {}    // 1 makes steps, 2 lines, from 3 on it is smooth

    // The B-spline through the first and last point and near the others, at even distances. An order above
    // the number of points counts as that number.
    void splne(std::span<const POINT> control, std::span<POINT> curve) const;

    static int round(double x);    // halves go down
    // Gives each place of the grid the y of the nearest point, and lines between those. Before the first it
    // rises from 0, after the last it stays.
    static void map__(std::span<const POINT> points, std::span<POINT> grid);
    // Takes over y, unless a nearer point gave the present one. False then.
    static bool calc_(const POINT& source, POINT& target);
    // Fades both ends in decibels, as CoreButl::fixbd does.
    static void fixbd(std::span<POINT> points, double fraction, int reference);
    // The line from one point up to the other, without its end, by x.
    static void drwln(POINT from, POINT to, std::span<double> line);

private:
    const int order;
};
