#include "SkinSections.h"

#include <algorithm>

namespace {

using CoreSkmd::CoreLelc;
using CoreSkmd::CoreMtlc;

// Reads "LED1", "LED2" and so on, up to the first number that is missing, and sorts the LEDs from the lowest
// level to the highest.
void readLadder(SkinElement element, CoreMtlc& meter)
{
    for (int number = 1;; ++number) {
        const SkinElement led = element[CoreAnsx("LED") + number];
        if (!led)
            break;
        meter.leds.push_back(
            {.image = led.text("LED"), .place = led.point("LED"), .level = led.number("LEDDB", -1)});
        meter.levelGiven = led.has("LEDDB");
    }
    std::ranges::stable_sort(meter.leds, {}, &CoreLelc::level);
}

}

void readMeters(SkinElement skin, CoreSkel& panel)
{
    const SkinElement section = skin["METERS"];
    CoreSkmd::CoreSkmo& model = *panel.model;
    model.metersPresent = static_cast<bool>(section);
    if (!section)
        return builtInMeters(model);

    CoreRout& routing = *panel.routing;
    model.meterGroupMode = section.flag("GROUPMODE");

    for (int i = 0; i < CoreRout::meters; ++i) {
        const SkinElement element = section[CoreAnsx("METER") + (i + 1)];
        if (!element)
            continue;
        CoreMtlc& meter = model.meters[i];
        meter.present = true;
        meter.ledImage = element.text("LED");
        meter.led = element.point("LED");
        meter.offReversed = element.flag("OFFREVERSED");
        meter.levelExact = element.flag("LEDDBEXACT");
        meter.ledSpeedDisabled = element.flag("DISABLELEDSPEED");
        readLadder(element, meter);

        readRoutes(element, i, routing.meterRoutes, routing.meterRouteCount);
        for (const short follower : element.numbersExactly("EVF"))
            routing.meterFollower[i] = static_cast<short>(follower - 1);
    }
}
