/*
 * Measures levels block by block, with filter states that last from one block to the next. Most
 * detectors here pass a block's result to a PeakReading, which collects the highest until it is
 * read; CoreEvf7 holds and lowers its peak itself. CoreEvf2 and CoreEvf3 first raise the sample
 * rate with an Oversampler, whose init_ must run before its prcss.
 */
#include "LevelDetectors.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <zita-resampler/resampler.h>

namespace {

float limited(float state, float lowest, float highest)    // a NaN becomes `highest`
{
    return state < highest ? std::max(state, lowest) : highest;
}

}

void PeakReading::add(float level)
{
    peak = startsAnew ? level : std::max(peak, level);
    startsAnew = false;
}

float PeakReading::read()
{
    // The peak stays readable: a second read before the next block returns the same value, and the
    // next add replaces it.
    startsAnew = true;
    return peak;
}

Oversampler::Oversampler() = default;
Oversampler::~Oversampler() = default;

void Oversampler::init_(float rate, int longestBlock)
{
    constexpr unsigned halfLength = 24;
    constexpr double cutoff = 1;
    const unsigned wholeRate = static_cast<unsigned>(rate);

    resampler = std::make_unique<Resampler>();
    resampler->setup(wholeRate, factor * wholeRate, 1, halfLength, cutoff);
    // Sized for the longest block, so a longer one must not be passed to prcss. Each call
    // overwrites the samples of the call before.
    output.assign(factor * longestBlock, 0);
    prcss(nullptr, longestBlock);    // silence fills the filter, so that each later sample gives four samples
}

const float* Oversampler::prcss(const float* samples, int count)
{
    resampler->inp_data = const_cast<float*>(samples);
    resampler->inp_count = count;
    resampler->out_data = output.data();
    resampler->out_count = factor * count;
    resampler->process();
    return output.data();
}

void CoreEvf1::prcss(const float* samples, int count)
{
    first = limited(first, -20, 20);
    second = limited(second, -20, 20);

    float highest = 0;
    for (const float* end = samples + count / 4 * 4; samples != end; samples += 4) {
        // Half of the second level is taken off the input, so a steady magnitude of 0.9 settles at
        // 0.6, since 0.9 - 0.3 = 0.6.
        const float correction = -0.5f * second;
        for (int i = 0; i < 4; ++i)
            first += (std::abs(samples[i]) + correction - first) * speed;
        // Runs once for four samples, hence the fourfold speed.
        second += (first - second) * 4 * speed;
        highest = std::max(highest, second);
    }

    // std::max passes over a NaN in `second`, so `highest` alone wouldn't show it. The states are
    // reset, or the bad value would stay in them.
    if (std::isfinite(first) && std::isfinite(second)) {
        second += 1e-10f;    // keeps the level from becoming subnormal
        peak.add(highest);
    } else {
        first = second = 0;
        peak.add(std::numeric_limits<float>::infinity());
    }
}

void TwinDetector::init_(float rate, int)
{
    speeds = {ballistics.rises[0] / rate, ballistics.rises[1] / rate};
    decay = 1 - ballistics.fall / rate;
}

void TwinDetector::prcss(const float* samples, int count)
{
    for (float& level : levels)
        level = limited(level, 0, 20);

    float highest = 0;
    for (const float* end = samples + count / samplesPerFall * samplesPerFall; samples != end;) {
        // Both levels fall by the same factor once per group, but rise at their own speeds, and
        // only for samples above them. Their sum is the reading.
        for (float& level : levels)
            level *= decay;
        for (int i = 0; i < samplesPerFall; ++i, ++samples)
            for (int k = 0; k < 2; ++k)
                if (const float above = std::abs(*samples) - levels[k]; above > 0)
                    levels[k] += above * speeds[k];
        highest = std::max(highest, levels[0] + levels[1]);
    }
    peak.add(highest);

    for (float& level : levels)
        level += ballistics.keepAlive;
}

void CoreEvf2::init_(float rate, int longestBlock)
{
    TwinDetector::init_(rate, longestBlock);
    oversampler.init_(rate, longestBlock);
}

void CoreEvf2::prcss(const float* samples, int count)
{
    TwinDetector::prcss(oversampler.prcss(samples, count), Oversampler::factor * count);
}

void CoreEvf3::prcss(const float* samples, int count)
{
    const float* oversampled = oversampler.prcss(samples, count);
    float highest = 0;
    for (int i = 0; i < Oversampler::factor * count; ++i)
        highest = std::max(highest, std::abs(oversampled[i]));
    peak.add(highest);
}

void CoreEvf6::prcss(const float* samples, int count)
{
    first = limited(first, 0, 50);
    second = limited(second, 0, 50);

    for (const float* end = samples + count / 4 * 4; samples != end; samples += 4) {
        for (int i = 0; i < 4; ++i)
            first += (samples[i] * samples[i] - first) * speed;
        second += (first - second) * 4 * speed;
    }
    // A sine with a peak of 1 has a mean square of 0.5, so doubling it makes the root read 1.
    peak.add(std::sqrt(2 * second));

    first += 1e-20f;
    second += 1e-20f;
}

void CoreEvf7::prcss(const float* samples, int count)
{
    float highest = 0;
    for (int i = 0; i < count / 4 * 4; ++i)
        highest = std::max(highest, std::abs(samples[i]));
    if (!std::isfinite(highest))
        highest = 0;

    // An equal peak also renews the hold of half a second, 24000 samples at 48 kHz.
    if (highest >= peak) {
        peak = highest;
        samplesToHold = static_cast<int>(rate * 0.5f + 0.5f);
    } else if (samplesToHold < 1) {
        // Falls by a factor of 10^-0.75 per second, which is 15 dB, whatever the block length.
        peak = peak * std::pow(10.0f, -0.75f * count / rate) + 1e-10f;
    } else {
        samplesToHold -= count;
    }
}
