#include "BurstLevels.h"

#include "CoreButl.h"
#include "CoreDysm.h"
#include "Levels.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double longestLookahead = 0.01;    // seconds

}

BurstLevels::BurstLevels(const CoreArry<double>& sound, const CoreEnvu::CoreEnlc& tone)
    : mostLead(tone.windows(longestLookahead))
{
    const double period = CoreButl::tpfud(tone.rate, tone.period);
    for (const auto& [begin, end] : tone.bursts()) {
        std::vector<double>& levels = bursts.emplace_back();
        for (double at = begin; at + period <= std::min<double>(end, sound.size()); at += period)
            levels.push_back(
                decibelsOf(CoreDysm::getgn(sound, static_cast<int>(at), static_cast<int>(at + period))));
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
    for (size_t i = 0; i < std::min(bursts.size(), model.bursts.size()); ++i) {
        // The same for each lead
        const int compared = static_cast<int>(std::min(bursts[i].size(), model.bursts[i].size())) - mostLead;
        double sum = 0, squares = 0;
        for (int j = 0; j < compared; ++j) {
            const double difference = bursts[i][j] - model.bursts[i][j + lead];
            sum += difference;
            squares += difference * difference;
        }
        if (compared > 0) {
            total += squares - sum * sum / compared;
            count += compared;
        }
    }
    return count > 0 ? std::sqrt(std::max(total, 0.0) / count) : 0;
}
