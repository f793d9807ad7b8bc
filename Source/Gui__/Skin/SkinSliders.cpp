#include "SkinSections.h"

namespace {

using CoreSkmd::CorePrlc;

constexpr int gainIn = 8, gainOut = 9;

CoreAnsx nameOf(int slider)
{
    return slider == gainIn ? "GAININ" : slider == gainOut ? "GAINOUT" : CoreAnsx("MIX") + (slider + 1);
}

// Reads the slider's pictures. Their numbers in the skin may have gaps, but `graphics` has none.
// `graphicNumbers` keeps the number of each picture, by which the engine selects it.
void readGraphics(SkinElement element, CorePrlc& slider)
{
    slider.graphics[0] = element.text("SLIDER");
    slider.detentsOfGraphic[0] = element.whole("QUANTIZED", -1);

    int next = 1;
    for (int number = 1; number < CorePrlc::graphicsAtMost; ++number) {
        const CoreAnsx name = CoreAnsx("SLIDER") + number;
        if (!element.has(name))
            continue;
        slider.graphics[next] = element.text(name);
        slider.graphicNumbers[next] = static_cast<uint8_t>(number);
        slider.detentsOfGraphic[next] =
            element.whole(CoreAnsx("QUANTIZED") + number, slider.detentsOfGraphic[0]);
        ++next;
    }
}

void readArea(SkinElement element, CorePrlc& slider)
{
    slider.area = element.area("SLIDER");
    if (const int width = element.pixels("SLIDERFRMW", -1); width > 0)
        slider.area.right = slider.area.left + width;
    if (const int height = element.pixels("SLIDERFRMH", -1); height > 0)
        slider.area.bottom = slider.area.top + height;
    slider.height = element.pixels("SLIDERHEIGHT");
}

void readLeds(SkinElement element, CorePrlc& slider)
{
    slider.topLedImage = element.text("LEDTOP");
    if (!slider.topLedPresent())
        return;
    slider.topLed = element.point("LEDTOP");
    slider.bottomLedImage = element.text("LEDBOTTOM");
    slider.bottomLed = element.point("LEDBOTTOM");
}

// Reserves the next free columns of the display's strip of texts for the slider. Returns the total of
// reserved columns.
int reserveCharacters(SkinElement element, int taken, CorePrlc& slider)
{
    const int count = element.pixels("DISPLAYADDCHARS");
    if (count <= 0)
        return taken;
    slider.displayCharactersFirst = taken;
    slider.displayCharactersEnd = taken + count;
    slider.displayAdd = {element.pixels("DISPLAYADDX", -1), element.pixels("DISPLAYADDY", -1)};
    return slider.displayCharactersEnd;
}

}

void readSliders(SkinElement skin, CoreSkel& panel)
{
    const SkinElement section = skin["SLIDERS"];
    CoreSkmd::CoreSkmo& model = *panel.model;
    model.slidersPresent = static_cast<bool>(section);
    if (!section)
        return builtInSliders(model);
    model.sliderMemory = section.flag("MEMORY", true);
    model.gainMemoryDisabled = section.flag("DISABLEGAINMEMORY");

    int reserved = 0;
    for (int i = 0; i < CoreRout::sliders; ++i) {
        const SkinElement element = section[nameOf(i)];
        if (!element)
            continue;
        CorePrlc& slider = model.sliders[i];
        slider.present = true;
        slider.untag = element.flag("UNTAG");
        slider.noBackground = element.flag("NOBACKGROUND");
        slider.syncSequence = element.flag("SYNCSEQUENCE");
        slider.priority = element.whole("PRIORITY");
        slider.knobMode = element.flag("KNOBMODE");
        slider.horizontalMode = element.flag("HORIZONTALMODE");
        slider.reversed = element.flag("REVERSED");
        slider.defaultValue = element.number("DEFAULTVALUE", slider.defaultValue);
        slider.sequence = element.whole("SEQUENCE", -1);
        readGraphics(element, slider);
        readArea(element, slider);
        readLeds(element, slider);
        readSliderRouting(element, i, panel);
        reserved = reserveCharacters(element, reserved, slider);
    }

    if (reserved > 0) {    // each slider places its part of the text strip: ignore the strip's own place
        panel.layout[SkinLayout::displayAddChars] = reserved;
        panel.layout[SkinLayout::displayAddX] = panel.layout[SkinLayout::displayAddY] = -1;
        for (const auto margin : {SkinLayout::displayAddTop, SkinLayout::displayAddBottom,
                                  SkinLayout::displayAddLeft, SkinLayout::displayAddRight})
            panel.layout[margin] = 0;
    }
}
