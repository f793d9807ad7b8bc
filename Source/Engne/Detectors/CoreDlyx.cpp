#include "CoreDlyx.h"

#include "Levels.h"

#include <algorithm>

CoreDlyx::CoreDlyx(CoreSptr<CorePool> pool, CoreSptr<DataSrce> sources, CoreSptr<CoreSrce> output)
    : pool(std::move(pool)), sources(std::move(sources)), output(std::move(output)),
      position(0, 1, this->sources)
{
}

void CoreDlyx::setvl()
{
    settings = {};
    lines.clear();
    linesBehind.clear();
    functions.clear();
    compensation = 0;
    delay = 0;
}

void CoreDlyx::setvl(const Settings& newSettings, int rate)
{
    setvl();
    constexpr long longestDelay = 60'000'000;
    settings = newSettings;
    settings.delay = std::min(settings.delay, longestDelay);
    settings.mindelay = std::clamp(settings.mindelay, 0L, std::max(settings.delay, 0L));
    position.setsr(settings.delayname, 0, 1);
    setrt(rate);
}

void CoreDlyx::setrt(int rate)
{
    lines.clear();
    longestSamples = std::max(CoreButl::tpfup(rate, settings.delay), 0L);
    shortestSamples = CoreButl::tpfup(rate, settings.mindelay);
    fadeSamples = std::clamp(CoreButl::tpfup(rate, settings.fadein), 0L, longestSamples / 2);
    if (longestSamples > 0)
        for (int channel = 0; channel < 2; ++channel)
            lines.emplace_back(pool, longestSamples, fadeSamples);
    setco(compensation);
}

void CoreDlyx::setco(int samples)
{
    compensation = samples;
    linesBehind.clear();
    if (isact() && samples < 0)
        for (int channel = 0; channel < 2; ++channel)
            linesBehind.emplace_back(pool, -samples, fadeSamples);
}

void CoreDlyx::setfn(const CoreAnsx& a, const CoreAnsx& b, const CoreAnsx& curveKey)
{
    if (curveKey != "0")
        functions.emplace_back(sources, a, b, curveKey);
}

void CoreDlyx::updte(int rate, double beatsPerMinute)
{
    if (lines.empty() || !(std::abs(beatsPerMinute) > 0))
        return;

    long samples;
    if (functions.empty()) {
        samples =
            CoreButl::toint(shortestSamples + 0.05 + (longestSamples - shortestSamples) * position.getvl());
        output->setvl(toBipolar(static_cast<double>(samples) / longestSamples));
    } else {
        double sum = 0;
        for (const CoreDlfn& function : functions)
            sum += function.updte(beatsPerMinute);
        const double longest = settings.delay, shortest = settings.mindelay;
        const double microseconds = CoreButl::max__(CoreButl::min__(sum, longest), shortest);
        samples = CoreButl::tpfup(rate, static_cast<long>(microseconds));
        output->setvl(toBipolar(microseconds / longest));
    }

    delay = std::clamp(samples, 0L, longestSamples);    // a source can exceed its range, but no line can
    for (const int channel : {0, 1}) {
        const bool mute = channel == 0 ? settings.muteleft : settings.muteright;
        lines[channel].setrp(mute ? 0 : samples + compensation);
        if (!linesBehind.empty())
            linesBehind[channel].setrp(mute ? 0 : std::min<long>(samples, -compensation));
    }
}

void CoreDlyx::clean()
{
    for (auto* all : {&lines, &linesBehind})
        for (CoreDlbf& line : *all)
            line.clean();
}
