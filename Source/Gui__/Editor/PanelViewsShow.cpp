#include "PanelViews.h"

#include <algorithm>

namespace {

// Returns the next value of a light that goes on or off in steps: 0 is lit, 1 is dark.
double faded(double value, bool on, double step)
{
    return std::clamp(on ? value - step : value + step, 0.0, 1.0);
}

void setld(CMovieBitmap* light, bool on, double step)
{
    if (light)
        light->setValue(static_cast<float>(faded(light->getValue(), on, step)));
}

void setld(CoreMbit& light, bool on, double step = 1)
{
    light.setvl(faded(light.getvl(), on, step));
}

}

void PanelViews::show(const PanelSnapshot& now)
{
    const bool live = now.freshLevels || std::ranges::any_of(meters, [](const CoreMetr& meter) {
                          return meter.skin && meter.skin->ledSpeedDisabled && !meter.skin->leds.empty();
                      });
    if (live)
        setld(*overflow, now.overload, settings.fadeStep);
    setld(*bypass, now.bypassed);
    if (now.indicator)
        indicator->show_(0);

    for (size_t i = 0; i < ledPairs.size(); ++i) {
        const int state = now.ledPairs[i];
        setld(ledPairs[i].top.get(), state == 1 || state == 3, settings.fadeStep);
        setld(ledPairs[i].bottom.get(), state == 2 || state == 3, settings.fadeStep);
    }

    for (size_t i = 0; i < pads.size(); ++i)
        if (pads[i]) {
            const CorePdlc& skin = panel.pads[i];
            for (const int axis : {0, 1})
                if (const int slider = axis == 0 ? skin.sliderX : skin.sliderY;
                    slider >= 0 && now.parameters[slider] >= 0)
                    pads[i]->setvl(axis, now.parameters[slider]);
        }

    showLevels(now, live);
    showProgramButtons(now);
}

// The first four meters are for input and output, left and right. All other meters show envelope followers.
void PanelViews::showLevels(const PanelSnapshot& now, bool live)
{
    const size_t own = now.levels.size();
    for (size_t i = 0; i < meters.size(); ++i) {
        CoreMetr& meter = meters[i];
        double level = meter.lastLevel - meter.speed;
        if (i < own && live) {
            level = now.levels[i];
            if (i % 2 == 0 && !meters[i + 1].skin)    // a meter for both sides shows the louder side
                level = std::max(level, now.levels[i + 1]);
        } else if (live && (now.freshLevels || meter.speed == 0)) {
            level = now.moreLevels[i - own];
        } else if (i >= own && !live && meter.skin && meter.skin->offReversed) {
            level = meter.lastLevel + meter.speed;
        }
        meter.setlg(level, now.bypassed);
    }
}

void PanelViews::showProgramButtons(const PanelSnapshot& now)
{
    for (size_t i = 0; i < programButtons.size(); ++i) {
        for (const Group& light : programButtons[i].lights)
            if (light)
                setld(*light, now.selected[i]);
        if (programButtons[i].button && !model.programButtons[i].inLedList)
            programButtons[i].button->setvl(now.selected[i] ? 1 : 0);
    }
}
