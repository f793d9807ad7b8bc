#include "CoreMetr.h"

#include <algorithm>

using CoreSkmd::CoreLelc;

void CoreMetr::setlg(double level, bool bypassed)
{
    constexpr double bypassLimit = 200;    // dB; an LED with at least this level is for the bypass, not sound

    if (!skin || skin->leds.empty())
        return;
    const int count = static_cast<int>(skin->leds.size());
    if (bypassed && skin->leds.back().level >= bypassLimit) {
        if (group)
            group->setvl(0);
        return;
    }

    lastLevel = skin->levelGiven ? level : std::min(0.0, level);
    const double dark = darkLights(lastLevel);
    if (group)
        group->setvl(dark / count);
    // `lights` begins with the quietest light or, if the skin gives no levels, with the loudest.
    for (int i = 0; i < std::ssize(lights); ++i)
        if (CMovieBitmap* light = lights[skin->levelGiven ? count - 1 - i : i].get())
            light->setValue(static_cast<float>(std::clamp(dark - i, 0.0, 1.0)));
}

// Returns how many lights are dark. If the skin gives no levels, each light stands for 2 dB.
double CoreMetr::darkLights(double level) const
{
    constexpr double lightsPerDecibel = 0.5;

    const auto& leds = skin->leds;
    if (!skin->levelGiven)
        return -level * lightsPerDecibel;

    const int count = static_cast<int>(leds.size());
    const int upTo =
        static_cast<int>(std::ranges::upper_bound(leds, level, {}, &CoreLelc::level) - leds.begin());
    const int below =
        static_cast<int>(std::ranges::lower_bound(leds, level, {}, &CoreLelc::level) - leds.begin());
    if (!skin->levelExact)
        return count - below;
    return skin->offReversed ? std::max(count - below - 1, 0) : std::min(count - upTo, count - 1);
}
