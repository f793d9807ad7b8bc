#include "LegendreLowPass.h"

#include "Numerics.h"

#include <algorithm>
#include <complex>
#include <numbers>

// The poles of the analogue filter of order 12 with the cut-off 1: the upper one of each conjugate pair. The
// filter's response is |H(ω)|² = 1 / (1 + L). With x = 2ω² - 1 and the Legendre polynomial P6,
//     L = the integral from -1 to x of (t + 1)·P6'(t)² / 42 dt,
// so the poles are the roots of 1 + L in the left half-plane.
static constexpr std::complex<double> poles[] = {
    {-0.2802774739121574, 0.12175493710869774},   {-0.2541921714697648, 0.3697783705829768},
    {-0.21346844622619124, 0.59517038780302889},  {-0.15891973683435434, 0.7822122338010199},
    {-0.095883268239474823, 0.91892060906261019}, {-0.032761159570974807, 0.99472299744166581},
};

LegendreLowPass::LegendreLowPass(double cutoff)
{
    const double warped = std::tan(std::numbers::pi * cutoff);

    for (int i = 0; i < sectionCount; ++i) {
        const std::complex<double> s = poles[i] * warped;
        const std::complex<double> z = (1.0 + s) / (1.0 - s);
        sections[i] = {-2.0 * z.real(), std::norm(z)};
        gain *= std::norm(s / (1.0 - s));
    }
}

void LegendreLowPass::process(double* const* channels, int count, int samples)
{
    for (int channel = 0; channel < count; channel += 2) {
        double* const left = channels[channel];
        double* const right = channels[std::min(channel + 1, count - 1)];    // `left` if it has no partner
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
