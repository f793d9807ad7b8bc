#include "LegendreLowPass.h"

#include <cmath>
#include <complex>
#include <gtest/gtest.h>
#include <numbers>
#include <vector>

namespace {

// Returns the magnitude of the analogue optimum-L filter of order 12 whose cut-off is 1, by its definition:
// |H|² = 1 / (1 + L). L is the integral of (x + 1)·(a1·P1 + a3·P3 + a5·P5)² from -1 to 2ω² - 1, with the
// Legendre polynomials Pi and ai = (2i + 1) / √42.
double textbookMagnitude(double frequency)
{
    const int steps = 20000;
    const double width = 2.0 * frequency * frequency / steps;
    double integral = 0.0;
    for (int i = 0; i < steps; ++i) {
        const double x = -1.0 + (i + 0.5) * width;
        const double p3 = (5 * std::pow(x, 3) - 3 * x) / 2;
        const double p5 = (63 * std::pow(x, 5) - 70 * std::pow(x, 3) + 15 * x) / 8;
        integral += width * (x + 1) * std::pow(3 * x + 7 * p3 + 11 * p5, 2) / 42;
    }
    return 1.0 / std::sqrt(1.0 + integral);
}

TEST(LegendreLowPass, hasTheTextbookResponse)
{
    for (const double cutoff : {0.25, 0.125, 0.01}) {
        std::vector<double> impulse(20000, 0.0);
        impulse[0] = 1.0;
        double* channel = impulse.data();
        LegendreLowPass(cutoff).process(&channel, 1, static_cast<int>(impulse.size()));

        for (const double ofCutoff : {0.0, 0.3, 0.6, 0.8, 0.95, 1.0, 1.05, 1.3, 1.8}) {
            const double frequency = ofCutoff * cutoff;
            std::complex<double> response = 0.0;
            for (size_t i = 0; i < impulse.size(); ++i)
                response += impulse[i] * std::polar(1.0, -2.0 * std::numbers::pi * frequency * double(i));

            const double warped =
                std::tan(std::numbers::pi * frequency) / std::tan(std::numbers::pi * cutoff);
            const double expected = textbookMagnitude(warped);
            EXPECT_NEAR(std::abs(response), expected, 1e-7 + 1e-5 * expected) << cutoff << " " << ofCutoff;
        }
    }
}

}
