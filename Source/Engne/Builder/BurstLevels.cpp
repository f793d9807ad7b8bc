/*
 * Compares two sounds of a test signal by their levels in decibels, one for each tone period of a
 * burst. The constructor measures the levels, distance finds the lead at which two measurements
 * agree best, and applyTo turns their differences at a given lead into gains for the model's
 * sound. Both measurements must come from the same tone, as their bursts are paired by index.
 */
#include "BurstLevels.h"

#include "CoreButl.h"
#include "Levels.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>

namespace {

double longestLead(const CoreEnvu::CoreEnlc& tone)    // seconds
{
    return std::min(0.01, (tone.release ? tone.secondlength : tone.tonelength) / 4);
}

// Returns the RMS level in decibels.
double levelOf(std::span<const double> samples)
{
    const double power = std::inner_product(samples.begin(), samples.end(), samples.begin(), 0.0);
    return decibelsOf(std::sqrt(power / samples.size()));
}

double mean(const double* from, const double* to)
{
    return std::accumulate(from, to, 0.0) / (to - from);
}

}

BurstLevels::BurstLevels(const CoreArry<double>& sound, const CoreEnvu::CoreEnlc& tone)
    : period(std::max(CoreButl::tpfud(tone.rate, tone.period), 1.0)),
      mostLead(tone.windows(longestLead(tone)))
{
    // The window has a whole number of samples, but its start advances by the exact period, so the
    // windows don't drift away from the tone. With a period of 44.1, windows of 44 samples begin
    // 0, 44 and 88 samples into the burst.
    const auto length = std::lround(period);    // one period, so that the phase doesn't change the level
    for (const auto& [begin, end] : tone.bursts()) {
        // A burst is added even if the sound ends before it, which keeps the indexes of two
        // measurements paired.
        Burst& burst = bursts.emplace_back(begin);
        for (double at = begin; at + length <= std::min<double>(end, sound.size()); at += period)
            burst.levels.push_back(
                levelOf({sound.begin() + static_cast<long>(at), static_cast<size_t>(length)}));
    }
}

BurstLevels::Distance BurstLevels::distance(const BurstLevels& model) const
{
    Distance nearest{distance(model, 0)};
    for (int lead = 1; lead <= mostLead; ++lead)
        if (const double decibels = distance(model, lead); decibels < nearest.decibels)
            nearest = {decibels, lead};
    return nearest;
}

double BurstLevels::distance(const BurstLevels& model, int lead) const
{
    double total = 0;
    int count = 0;
    for (size_t i = 0; i < bursts.size(); ++i) {
        const std::vector<double>& levels = bursts[i].levels;
        const std::vector<double>& simulated = model.bursts[i].levels;
        // Leaving out `mostLead` periods keeps j + lead in range, and judges each lead by the same
        // number of periods. With 50 levels and a `mostLead` of 10, 40 are compared. Bursts that
        // are too short are skipped.
        const int compared =    // periods that can be compared, whatever `lead` is
            static_cast<int>(std::min(levels.size(), simulated.size())) - mostLead;
        double sum = 0, squares = 0;
        for (int j = 0; j < compared; ++j) {
            const double difference = levels[j] - simulated[j + lead];
            sum += difference;
            squares += difference * difference;
        }
        if (compared > 0) {
            // Adds the squared deviations from the burst's mean difference. Differences of 1 and 3
            // give 10 - 16 / 2 = 2, while 2 and 2 give 0.
            total += squares - sum * sum / compared;
            count += compared;
        }
    }
    // Rounding can make `total` slightly negative, and its root would then be NaN.
    return count > 0 ? std::sqrt(std::max(total, 0.0) / count) : 0;
}

void BurstLevels::applyTo(CoreArry<double>& sound, const BurstLevels& model, int lead) const
{
    constexpr int reach = 2;    // periods on each side of the current one that are averaged, to reduce noise
    for (size_t i = 0; i < bursts.size(); ++i) {
        const std::vector<double>& levels = bursts[i].levels;
        const std::vector<double>& simulated = model.bursts[i].levels;
        const int count = static_cast<int>(std::min(levels.size(), simulated.size()));
        if (count == 0)
            continue;
        std::vector<double> gains(count);
        // The device's level is taken `lead` periods earlier than the model's. With a lead of 2,
        // period 5 uses levels[3] - simulated[5], and periods 0 to 2 share levels[0] -
        // simulated[2].
        for (int j = 0; j < count; ++j)
            gains[j] = levels[std::max(j - lead, 0)] - simulated[std::max(j, std::min(lead, count - 1))];
        // Averages the last tenth of the periods and one more: 6 of 50. Subtracting this below
        // brings the gain near 0 decibels at the end of the burst.
        const double settled = mean(&gains[count - 1 - count / 10], gains.data() + count);

        std::vector<double> smooth(count);
        for (int j = 0; j < count; ++j) {
            // The range shrinks equally on both sides near the ends, so period 0 isn't averaged
            // and period 1 uses periods 0 to 2.
            const int near = std::min({reach, j, count - 1 - j});
            smooth[j] = mean(&gains[j - near], &gains[j + near] + 1) - settled;
        }
        for (int j = bursts[i].begin; j < std::min<double>(bursts[i].begin + count * period, sound.size());
             ++j) {
            // A level belongs to the middle of its period. With a period of 48, sample 72 of the
            // burst is the middle of period 1 and gets exactly smooth[1]. Before the first middle
            // and after the last, the gain stays constant.
            const double place = std::clamp((j - bursts[i].begin) / period - 0.5, 0.0, count - 1.0);
            const int before = static_cast<int>(place);
            const int after = std::min(before + 1, count - 1);
            sound[j] *= gainOf(std::lerp(smooth[before], smooth[after], place - before));
        }
    }
}
