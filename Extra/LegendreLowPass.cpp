#include "LegendreLowPass.h"

#include "Numerics.h"

#include <algorithm>
#include <complex>
#include <numbers>
#include <unsupported/Eigen/Polynomials>

namespace {

using Complex = std::complex<double>;

// The response is |H(ω)|² = 1 / (1 + L(ω²)). For order 12, with x = 2ω² - 1 and the Legendre polynomial P6,
//     L = the integral from -1 to x of (t + 1)·P6'(t)² / 42 dt.
// The poles are where 1 + L is 0. Of each conjugate pair in the left half-plane this gives the upper one.
std::array<Complex, 6> prototypePoles()
{
    constexpr double scale = 21.0 / 128.0;
    // P6'(t)² / 42 is scale times the sum of these by 1, t², t⁴, …
    constexpr double evenPowers[] = {0, 25, -300, 1230, -1980, 1089};

    Eigen::Matrix<double, 13, 1> polynomial = Eigen::Matrix<double, 13, 1>::Zero();
    polynomial[0] = 1.0;
    for (int i = 0; i < 6; ++i) {
        const double odd = scale * evenPowers[i] / (2 * i + 1);
        const double even = scale * evenPowers[i] / (2 * i + 2);
        polynomial[2 * i + 1] += odd;
        polynomial[2 * i + 2] += even;
        polynomial[0] += odd - even;    // so that the integral starts at -1
    }
    const Eigen::PolynomialSolver<double, 12> solver(polynomial);

    std::array<Complex, 6> poles;
    int found = 0;
    for (const Complex& x : solver.roots()) {
        const Complex pole = -std::sqrt(-(x + 1.0) / 2.0);
        if (pole.imag() > 0.0)
            poles.at(found++) = pole;
    }
    return poles;
}

}

LegendreLowPass::LegendreLowPass(double cutoff)
{
    static const std::array<Complex, 6> poles = prototypePoles();
    const double warped = std::tan(std::numbers::pi * cutoff);

    for (int i = 0; i < sectionCount; ++i) {
        const Complex s = poles[i] * warped;
        const Complex z = (1.0 + s) / (1.0 - s);
        sections[i] = {-2.0 * z.real(), std::norm(z)};
        gain *= std::norm(s / (1.0 - s));
    }
}

void LegendreLowPass::process(double* const* channels, int count, int samples)
{
    for (int channel = 0; channel < count; channel += 2) {
        double* const left = channels[channel];
        double* const right = channels[std::min(channel + 1, count - 1)];    // or the left one again
        auto state = delays[channel / 2];
        for (int i = 0; i < samples; ++i) {
            Pair sample = gain * Pair{finiteOrZero(left[i]), finiteOrZero(right[i])};
            for (int k = 0; k < sectionCount; ++k) {
                const Pair fed =
                    sample - sections[k].second * state[k].second - sections[k].first * state[k].first;
                sample = fed + 2.0 * state[k].first + state[k].second;
                state[k] = {fed, state[k].first};
            }
            left[i] = sample[0];
            right[i] = sample[1];
        }
        delays[channel / 2] = state;
    }
}
