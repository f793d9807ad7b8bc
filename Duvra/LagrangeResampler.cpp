/*
 * Converts a block in two passes: a second-order low-pass runs over the samples in place, then a
 * ring of the last five filtered samples feeds the interpolation. The filter's state, the ring and
 * `phase` last from one call to the next, so blocks must arrive in order. The output is collected
 * in a separate buffer, because at a rising rate it would overwrite input that is still unread.
 */
#include "LagrangeResampler.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// The 0.999 keeps the cutoff below 0.5, where the tangent in LowPass has its pole. `phase` starts
// at `outputs`, so that the first output takes in a sample first.
LagrangeResampler::LagrangeResampler(double inRate, double outRate, int block)
    : ResamplerBase(inRate, outRate, block), filter(0.5 * std::min({ratio, 1 / ratio, 0.999})),
      phase(outputs), outputBuffer(outputsFor(block) + 1)
{
}

LagrangeResampler::LowPass::LowPass(double cutoff)
{
    constexpr double q = 0.707;
    const double k = std::tan(std::numbers::pi * cutoff);
    const double norm = 1 / (1 + k / q + k * k);
    b0 = k * k * norm;
    b1 = 2 * b0;
    b2 = b0;
    a1 = 2 * (k * k - 1) * norm;
    a2 = (1 - k / q + k * k) * norm;
}

double LagrangeResampler::LowPass::operator()(double input)
{
    const double output = b0 * input + state1;
    // Needs the old `state2`, so it must run before the next line.
    state1 = b1 * input + state2 - a1 * output;
    state2 = b2 * input - a2 * output;
    return output;
}

int LagrangeResampler::process(float* samples, int count)
{
    for (int i = 0; i < count; ++i)
        samples[i] = static_cast<float>(filter(samples[i]));

    int taken = 0;
    // At a doubled rate (`outputs` 2, `inputs` 1), each sample serves two outputs, at positions 2
    // and 2.5.
    for (int made = 0; made < outputsFor(count); ++made) {
        for (; phase >= outputs && taken < count; phase -= outputs) {
            history[historyIndex] = static_cast<float>(samples[taken++]);
            historyIndex = (historyIndex + 1) % history.size();
        }
        outputBuffer[made] = interpolate(2 + static_cast<float>(phase) / outputs);
        phase += inputs;
    }

    // The loop may not need all of the input. Returns only the output that belongs to the `taken` samples.
    const int returned = outputsFor(taken);
    std::copy_n(outputBuffer.begin(), returned, samples);
    return returned;
}

float LagrangeResampler::interpolate(float position) const
{
    // Each weight is 1 over the product of k − j for all other j. For k = 2 that is 2 × 1 × −1 ×
    // −2 = 4.
    constexpr std::array weights{1.0f / 24, -1.0f / 6, 1.0f / 4, -1.0f / 6, 1.0f / 24};
    float sum = 0;
    for (int k = 0; k < 5; ++k) {
        float term = history[(historyIndex + k) % 5] * weights[k];
        for (int j = 0; j < 5; ++j)
            term *= j == k ? 1 : position - j;
        sum += term;
    }
    return sum;
}

int LagrangeResampler::getLatencySamples()
{
    return static_cast<int>(2 * ratio);
}
