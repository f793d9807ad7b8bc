#include "SkinSections.h"

namespace {

// Returns 0 to 7 for the sliders "MIX1" to "MIX8", spelt exactly so, and −1 for any other text.
int sliderNamed(const CoreAnsx& name)
{
    for (int i = 0; i < 8; ++i)
        if (name == CoreAnsx("MIX") + (i + 1))
            return i;
    return -1;
}

}

void readPads(SkinElement skin, CoreSkel& panel)
{
    for (size_t i = 0; i < panel.pads.size(); ++i) {
        const SkinElement element = skin["SLIDERS"][CoreAnsx("PADXY") + static_cast<int>(i + 1)];
        if (!element)
            continue;
        CorePdlc& pad = panel.pads[i];
        pad.present = true;
        pad.graphic = element.text("SLIDER");
        pad.area = element.area("SLIDER");
        pad.sliderX = sliderNamed(element.text("CONTROLX"));
        pad.sliderY = sliderNamed(element.text("CONTROLY"));

        const SkinElement map = element["MAP"];
        pad.mapSliderX = sliderNamed(map.text("CONTROLX"));
        pad.mapSliderY = sliderNamed(map.text("CONTROLY"));
        for (const SkinElement anchor : map.allExactly("MAP"))
            pad.anchors.push_back({anchor.pixels("SLIDERMINX"), anchor.pixels("SLIDERMINY"),
                                   anchor.number("CONTROLX"), anchor.number("CONTROLY")});
    }
}
