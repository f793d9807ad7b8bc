/*
 * Cuts a recording into steps of equal length and measures levels in them. The constructor sizes
 * the buffers for one step, and each call of `next` overwrites them with the samples that follow.
 * Spans from `samples` therefore show the new step after such a call.
 */
#include "MeasuredSteps.h"

#include "CoreButl.h"
#include "Levels.h"

#include <algorithm>
#include <cmath>

MeasuredSteps::MeasuredSteps(CoreSptr<CoreFsys> archive, const CoreAnsx& recording,
                             const CoreEnvu::CoreEnlc& tone)
    : reader(std::move(archive))
{
    if (!reader.open_(recording, false))
        return;
    const int length = std::max(tone.stepSamples(), 0);
    left.resize(length);
    right.resize(length);
    // Adding a pause makes up for the one that the last step may lack. Otherwise the division
    // would drop this step.
    if (length > 0 && tone.period > 0)
        count = static_cast<int>((tone.samples(tone.pause) + reader.getdr(true)) / length);
}

bool MeasuredSteps::next()
{
    std::ranges::fill(left, 0);
    std::ranges::fill(right, 0);
    if (reader.getdt(static_cast<long>(left.size()), left.data(), right.data()) < 1)
        return false;
    if (reader.getca() > 1)
        std::ranges::transform(left, right, left.begin(), [](double a, double b) { return (a + b) * 0.5; });
    return true;
}

double MeasuredStep::settledGain(const CoreEnvu::CoreEnlc& tone) const
{
    const int end = tone.samples(tone.pause) + tone.samples(tone.tonelength) +
                    (tone.release ? tone.samples(tone.secondlength) : 0);
    // Only the last tenth of the tone counts, to leave the gain time to settle.
    const int start = end - tone.samples(tone.tonelength / 10);
    const auto level = [&](const double* samples) {
        return decibelsOf(CoreButl::getgn(samples, start, end - start));
    };
    return level(response.data()) - level(reference.data());
}

CoreArry<double> peakEnvelope(std::span<const double> samples, double window, double end)
{
    if (!(window > 0))
        return {};
    CoreArry<double> peaks(static_cast<unsigned>(std::ceil(samples.size() / window)));
    size_t from = 0;
    for (double& peak : peaks) {
        // Each end is calculated from the index, because a window can have a fractional length:
        // with 2.5, windows end at 2, 5 and 7.
        const auto to = static_cast<size_t>((&peak - peaks.begin() + 1) * window);
        if (to > end)
            break;
        for (; from < to; ++from)
            peak = std::max(peak, std::abs(samples[from]));
    }
    return peaks;
}
