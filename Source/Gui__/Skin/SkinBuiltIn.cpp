#include "SkinSections.h"

using namespace CoreSkmd;

namespace {

struct Row {    // sliders of equal size, side by side
    int first, count;
    SkinArea area;
    int distance, height;
};

constexpr Row rows[] = {
    {0, 8, {600, 80, 617, 276}, 38, 160}, {8, 2, {55, 142, 109, 276}, 58, 98},    // the second row: the gains
};

}

void builtInSliders(CoreSkmo& model)
{
    for (CorePrlc& slider : model.sliders)
        slider.present = true;
    for (const Row& row : rows)
        for (int i = 0; i < row.count; ++i) {
            CorePrlc& slider = model.sliders[row.first + i];
            slider.area = row.area;
            slider.area.left += i * row.distance;
            slider.area.right += i * row.distance;
            slider.height = row.height;
        }
}

void builtInMeters(CoreSkmo& model)
{
    constexpr int ledCount = 12, ledDistance = 10, distance = 23, distanceToOutputs = 36;

    SkinPoint top{47, 13};
    for (int i = 0; i < static_cast<int>(model.meters.size()); ++i) {
        CoreMtlc& meter = model.meters[i];
        meter.present = true;
        meter.leds.resize(ledCount);
        for (int led = 0; led < ledCount; ++led)
            meter.leds[led].place = {top.x, top.y + led * ledDistance};
        top.x += i == 1 ? distanceToOutputs : distance;
    }
}
