#include "CorePfun.h"

#include <cmath>
#include <gtest/gtest.h>

namespace {

struct Measured : MeasuredLevels {
    std::vector<std::pair<double, double>> points;    // amplitudes of the input and of the output

    explicit Measured(std::vector<std::pair<double, double>> points) : points(std::move(points)) {}
    int levels() const override { return static_cast<int>(points.size()); }
    double decibels(int i) const override { return 20 * std::log10(points[i].first); }
    double response(int i) const override { return points[i].second / points[i].first; }
};

double clipped(const CorePfun::Settings& settings, double sample)
{
    const auto sources = std::make_shared<DataSrce>();
    CorePfun clipper(sources);
    clipper.setvl(settings);
    clipper.setsa();
    clipper.prcss(sample);
    return sample;
}

}

TEST(ClipperCurves, matchTheirFormulas)
{
    struct Case {
        const char* key;
        double a, x, y;
    };
    for (const Case& c : {Case{"", 0, 0.8, std::atan(0.8)},
                          {"TANH", 0, -0.8, -std::atan(0.8)},
                          {"basiczoverod", 0.01, 0.8, std::pow(std::atan(std::pow(0.8, 1.99)), 1 / 1.99)},
                          {"fastzoverod", 0, -0.5, -0.5 / 1.07},
                          {"fastzoverod", 1, 0, 0},
                          {"ceilingzoverod", 0, 1.8, 1.8 / (1 + 0.28 * 3.24)},
                          {"tanh", 0.5, 0.5, 0.5},
                          {"tanh", 0.5, -0.9, -0.9},
                          {"tanh", 0.5, 1, 0.5 + std::tanh(1) - std::tanh(0.5)},
                          {"tanhtayl1", 0, 0.5, 0.5 - 0.125 / 3},
                          {"tanhtayl3", 0, 0.5, 0.5 - 0.125 / 3 + 2.0 / 15 / 32},
                          {"tanhtayl4", 0, 0.5, 0.5 - 0.125 / 3 + 2.0 / 15 / 32 - 17.0 / 315 / 128},
                          {"tanhmys", 0, 0.75, 0.6},
                          {"tanhmus", 0, 0.5, 0.5625 / std::sqrt(1 + 0.5625 * 0.5625)},
                          {"tanhjuh", 0, 0.7, std::tanh(0.7)},
                          {"waveshaper1", 0.2, -0.15, -0.15},
                          {"waveshaper1", 0, 2, 0.630035},
                          {"waveshaper2", 0, 0.1, 0.39375 - 0.059}}) {
        CorePgfn::FUNEXTENSION shape{.a = c.a, .b = 0.5};
        const CorePgfn* curve = DataPgfn().getgf(c.key);
        curve->xtfun(shape);
        EXPECT_NEAR(curve->prcss(shape, c.x), c.y, 1e-7) << c.key;
    }
}

TEST(ClipperCurves, followMeasuredLevels)
{
    const Measured measured({{0.5, 0.3}, {0.1, 0.05}, {0.5, 0.3}});
    CoreSacl table;
    EXPECT_EQ(table.at(3), 3);
    ASSERT_TRUE(table.setvl(&measured));
    for (const auto& [x, y] :
         {std::pair{0.3, 0.175}, {-0.3, -0.175}, {0.05, 0.05}, {2.0, 0.6125}, {0.0, 0.0}})
        EXPECT_NEAR(table.at(x), y, 1e-12) << x;

    const Measured single({{0.5, 0.3}}), none({});
    table.setvl(&single);
    EXPECT_EQ(table.at(-3), -1);
    EXPECT_FALSE(table.setvl(&none));
}

TEST(Clipper, shapesSamplesByItsModeAndPolarity)
{
    using Clip = CorePfun;
    const Clip::Settings plain{.threshold = "0", .range = "0", .a = "-1", .functionKey = "tanh"};
    const auto with = [&](auto change) {
        Clip::Settings settings = plain;
        change(settings);
        return settings;
    };
    const Measured measured({{0.1, 0.05}, {0.5, 0.3}}), empty({});
    const double half = 20 * std::log10(0.5);
    const double above = 0.5 + 0.5 * std::tanh(0.6);
    struct Case {
        Clip::Settings settings;
        double sample, result;
    };
    const Case cases[] = {
        {plain, 0.8, above},
        {plain, -0.8, -above},
        {plain, 0.3, 0.3},
        {with([](auto& s) { s.threshold = "1"; }), 7, 7},
        {with([](auto& s) { s.range = "-0.5"; }), 0.8, 0.5 + 1.5 * std::tanh(0.2)},
        {with([&](auto& s) { s.inputDecibels = -half; }), 0.4, above / 2},
        {with([&](auto& s) { s.ceilingDecibels = half; }), -0.8, -0.5},
        {with([&](auto& s) { s.ceilingDecibels = half, s.folds = true; }), 0.8, 1 - above},
        {with([](auto& s) { s.polarity = Clip::onlyNegative; }), 0.8, 0.8},
        {with([](auto& s) { s.polarity = Clip::onlyNegative; }), -0.8, -above},
        {with([](auto& s) { s.polarity = Clip::onlyPositive; }), -0.8, -0.8},
        {with([](auto& s) { s.mode = Clip::direct; }), 0.8, std::tanh(0.8)},
        {with([](auto& s) { s.mode = Clip::scaledMagnitudes; }), -0.4, -0.5 * std::tanh(0.8)},
        {with([](auto& s) { s.mode = Clip::scaledSamples; }), -0.4, -0.4},
        {with([&](auto& s) { s.mode = Clip::scaledSamples, s.ceilingDecibels = half; }), 0.4, 0.25},
        {with([](auto& s) { s.mode = 7; }), 0.8, 0.8},
        {with([&](auto& s) { s.measured = &measured, s.functionKey = "sampled"; }), 0.3, 0.175},
        {with([&](auto& s) { s.measured = &empty, s.functionKey = "sampled"; }), 0.8, 0.8},
    };
    for (const Case& c : cases)
        EXPECT_NEAR(clipped(c.settings, c.sample), c.result, 1e-12) << &c - cases;
}

TEST(Clipper, staysFiniteOverTheWholeRange)
{
    const auto sources = std::make_shared<DataSrce>();
    const auto range = sources->getsc("MIX1");
    std::vector<CoreAnsx> labels, keys;
    DataPgfn().getgs(labels, keys);
    for (const CoreAnsx& key : keys) {
        CorePfun clipper(sources);
        clipper.setvl({.threshold = "0.0", .range = "MIX1", .a = "1", .b = "1", .functionKey = key});
        for (int i = -1000; i <= 1000; ++i) {
            range->setvl(i / 1000.0);
            clipper.updte();
            for (double sample : {0.9, -0.9}) {
                clipper.prcss(sample);
                ASSERT_TRUE(std::isfinite(sample)) << key.str() << " at " << i;
            }
        }
    }
}
