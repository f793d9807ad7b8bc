#include "CoreSpln.h"

#include <gmock/gmock.h>
#include <vector>

namespace {

using POINT = CoreSpln::POINT;

std::vector<double> valuesOf(const std::vector<POINT>& points)
{
    std::vector<double> values;
    for (const POINT& point : points)
        values.push_back(point.y);
    return values;
}

}

TEST(Splines, passNearTheirPoints)
{
    const struct {
        int order;
        std::vector<POINT> control, curve;
    } cases[] = {
        {3,
         {{0, 0}, {1, 4}, {2, -2}, {5, 6}, {8, 0}},
         {{0, 0}, {0.875, 2.25}, {1.5, 1}, {2.25, -0.25}, {3.5, 2}, {5.375, 3.5}, {8, 0}}},
        {2, {{0, 0}, {10, 10}, {20, 0}}, {{0, 0}, {5, 5}, {10, 10}, {15, 5}, {20, 0}}},
        {1, {{0, 1}, {1, 2}, {2, 3}}, {{0, 1}, {0, 1}, {1, 2}, {2, 3}, {2, 3}}},
        // Two points give a straight line, whatever the order.
        {4, {{0, 1}, {2, 3}}, {{0, 1}, {1, 2}, {2, 3}}},
    };
    for (const auto& [order, control, expected] : cases) {
        std::vector<POINT> curve(expected.size());
        CoreSpln(order).splne(control, curve);
        for (size_t i = 0; i < curve.size(); ++i) {
            EXPECT_NEAR(curve[i].x, expected[i].x, 1e-12) << "order " << order << ", point " << i;
            EXPECT_NEAR(curve[i].y, expected[i].y, 1e-12) << "order " << order << ", point " << i;
        }
    }
}

TEST(Splines, areMappedOntoAGrid)
{
    const struct {
        std::vector<POINT> points;
        std::vector<double> grid;
    } cases[] = {
        {{{0.4, 1}, {0.2, 2}}, {2, 2, 2}},           // both points round to 0: the one nearer to 0 is used
        {{{2, 4}}, {4 / 3.0, 8 / 3.0, 4}},           // the grid rises from 0 to the first point
        {{{0, 1}, {3, 7}, {9, 5}}, {1, 3, 5, 7}},    // the last point lies outside the grid
    };
    for (const auto& [points, expected] : cases) {
        std::vector<POINT> grid(expected.size());
        CoreSpln::map__(points, grid);
        EXPECT_THAT(valuesOf(grid), testing::Pointwise(testing::DoubleNear(1e-12), expected));
    }
    EXPECT_EQ(CoreSpln::round(2.5), 2);
    EXPECT_EQ(CoreSpln::round(2.51), 3);
    EXPECT_EQ(CoreSpln::round(-0.5), -1);
}

TEST(Splines, drawLinesThatStopBeforeTheirEnd)
{
    std::vector<double> line(5, -1);
    CoreSpln::drwln({1.4, 0}, {3.6, 8}, line);
    EXPECT_THAT(line, testing::Pointwise(testing::DoubleNear(1e-12),
                                         std::vector{-1.0, 0.0, 8 / 3.0, 16 / 3.0, -1.0}));
    CoreSpln::drwln({3, 0}, {9, 6}, line);    // the line ends beyond the array
    EXPECT_EQ(line[4], 1);
}
