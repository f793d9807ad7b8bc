#include "CoreButl.h"
#include "SkinSections.h"

namespace {

struct LayoutKey {
    const char* name;
    SkinLayout::Index index;
};

constexpr LayoutKey layoutKeys[] = {
    {"DISPLAYADDCHARS", SkinLayout::displayAddChars},
    {"DISPLAYX", SkinLayout::displayX},
    {"DISPLAYY", SkinLayout::displayY},
    {"DISPLAYADDX", SkinLayout::displayAddX},
    {"DISPLAYADDY", SkinLayout::displayAddY},
    {"DISPLAYTOP", SkinLayout::displayTop},
    {"DISPLAYBOTTOM", SkinLayout::displayBottom},
    {"DISPLAYLEFT", SkinLayout::displayLeft},
    {"DISPLAYRIGHT", SkinLayout::displayRight},
    {"DISPLAYADDTOP", SkinLayout::displayAddTop},
    {"DISPLAYADDBOTTOM", SkinLayout::displayAddBottom},
    {"DISPLAYADDLEFT", SkinLayout::displayAddLeft},
    {"DISPLAYADDRIGHT", SkinLayout::displayAddRight},
    {"DISPLAYMINICHARSX", SkinLayout::displayMiniCharsX},
    {"DISPLAYMINICHARSY", SkinLayout::displayMiniCharsY},
    {"RACKMINX", SkinLayout::rackMinX},
    {"RACKMINY", SkinLayout::rackMinY},
    {"RACKRUWIDTH", SkinLayout::rackRuWidth},
    {"RACKRUHEIGHT", SkinLayout::rackRuHeight},
};

constexpr LayoutKey presetsMenuKeys[] = {
    {"PRESETSMENUMINX", SkinLayout::presetsMenuMinX},
    {"PRESETSMENUMINY", SkinLayout::presetsMenuMinY},
    {"PRESETSMENUMAXX", SkinLayout::presetsMenuMaxX},
    {"PRESETSMENUMAXY", SkinLayout::presetsMenuMaxY},
    {"PRESETSMENUDISABLELAST", SkinLayout::presetsMenuDisableLast},
};

template <size_t count>
void readLayout(SkinElement element, const LayoutKey (&keys)[count], SkinLayout& layout)
{
    for (const LayoutKey& key : keys)
        layout[key.index] = element.pixels(key.name, -1);
}

// Reads one of the panel's LEDs. `layout` points to the first of the LED's five numbers in SkinLayout. If the
// LED has no picture, these numbers keep their defaults.
void readLed(SkinElement led, CoreAnsx& image, CoreAnsx& offImage, int* layout)
{
    image = led.text("LED", CoreButl::sCnull);
    if (!isGiven(image))
        return;
    offImage = led.text("LEDOFF", CoreButl::sCnull);
    const SkinPoint place = led.point("LED");
    const SkinPoint offPlace = led.point("LEDOFF");
    const int numbers[] = {place.x, place.y, offPlace.x, offPlace.y, led.pixels("FRAMES", -1)};
    std::copy(std::begin(numbers), std::end(numbers), layout);
}

}

void readGlobal(SkinElement skin, CoreSkel& panel)
{
    panel.edit = skin.flag("EDIT");

    const SkinElement global = skin["GLOBAL"];
    if (!global)
        return;
    panel.global = true;

    panel.background = global.text("BACKGROUND", CoreButl::sCnull);
    panel.rackBackground = global.text("BACKGROUNDRU", CoreButl::sCnull);
    panel.model->adddb(panel.background, CoreSkmd::backgroundPicture);
    panel.model->adddb(panel.rackBackground, CoreSkmd::backgroundPicture);

    readLayout(global, layoutKeys, panel.layout);
    readLayout(global, presetsMenuKeys, panel.layout);
    panel.display = panel.layout[SkinLayout::displayX] != -1;
    panel.textColour = global.whole("COLORTEXT");
    panel.backgroundColour = global.whole("COLORBACKGROUND");

    readLed(global["LEDOVERFLOW"], panel.overflowLedImage, panel.overflowLedOffImage,
            &panel.layout[SkinLayout::overflowLedX]);
    const SkinElement bypass = global["LEDBYPASS"];
    readLed(bypass, panel.bypassLedImage, panel.bypassLedOffImage, &panel.layout[SkinLayout::bypassLedX]);
    if (panel.hasBypassLed()) {
        panel.bypassButtonImage = bypass.text("BUTTON", CoreButl::sCnull);
        panel.bypassButton = bypass.point("BUTTON");
    }
}

void readAddOns(SkinElement skin, CoreSkel& panel)
{
    const SkinElement section = skin["ADDONS"];
    for (size_t i = 0; i < panel.addOns.size(); ++i)
        if (const SkinElement addOn = section[CoreAnsx("ADDON") + static_cast<int>(i + 1)]) {
            panel.addOns[i].rootName = addOn.text("ADDONROOTNAME");
            readLayout(addOn, presetsMenuKeys, panel.addOns[i].layout);
        }
}
