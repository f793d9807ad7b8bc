#include "CoreButl.h"
#include "CoreSkin.h"
#include "SkinSections.h"

namespace {

using CoreSkmd::CoreLelc;
using CoreSkmd::CoreStlc;

void readLeds(SkinElement element, CoreStlc& item, CoreSkmd::CoreSkmo& model)
{
    CoreLelc& first = item.leds[0];
    first.image = element.text("LED");
    first.place = element.point("LED");
    const bool onTop = CoreButl::getky(first.image).AnsiPos(CoreSkin::sCalternativepriority) > 0;
    first.priority = onTop ? 1 : element.whole("LEDPRIORITY");
    if (first.hasImage())
        model.adddb(first.image, CoreSkmd::programLedPicture);

    for (size_t i = 0; i < item.leds.size(); ++i)
        if (const SkinElement led = element[CoreAnsx("LED") + static_cast<int>(i + 1)]) {
            item.leds[i].image = led.text("LED");
            item.leds[i].place = led.point("LED");
        }
}

short readStateFile(SkinElement element)
{
    const short save = element.number16("USERPRESETSAVE");
    return static_cast<short>(-element.number16("USERPRESETLOAD", static_cast<short>(-save)));
}

void readItem(SkinElement element, int index, CoreSkel& panel)
{
    CoreStlc& item = panel.model->programButtons[index];
    item.hasButton = element.has("BUTTON");
    item.buttonImage = element.text("BUTTON");
    item.button = element.point("BUTTON");
    item.buttonOffImage = element.text("BUTTONOFF");
    item.buttonOff = element.point("BUTTONOFF");
    item.priority = element.whole("PRIORITY");
    readLeds(element, item, *panel.model);

    item.sequenceNot = element.number16("SEQUENCENOT", -1);
    item.preOffset = element.number16("PREOFFSET");
    item.postOffset = element.number16("POSTOFFSET");
    item.shift = element.number16("SHIFT", -1);
    item.logic = element.number16("LOGIC", -1);
    item.mixSlaveAlternative = static_cast<short>(element.number16("MIXSLAVEALT") - 1);
    item.conditionalMixSlaveAlternative = static_cast<short>(element.number16("CONDMIXSLAVEALT") - 1);
    item.conditionalDisplacement = element.number16("CONDDISPLACEMENT", item.conditionalDisplacement);
    item.conditionalGuiRefresh = element.number16("CONDFORCEGUIREFRESH", item.conditionalGuiRefresh);
    item.stateFile = readStateFile(element);

    CoreRout& routing = *panel.routing;
    readRoutes(element, index, routing.buttonRoutes, routing.buttonRouteCount);
    routing.buttonDisplacement[index] = element.number16("ROUTINGDISPLACEMENT");
    routing.buttonBroadcast[index] = element.flag("BROADCAST");

    // The displacement is also added to the −1 of a missing SEQUENCENOT. To check whether it is missing, read
    // item.sequenceNot instead.
    CoreStma::Entry& entry = panel.sequences->entries[index];
    const short displacement = routing.buttonDisplacement[index];
    entry.sequence = static_cast<short>(item.sequence + displacement);
    entry.sequenceNot = static_cast<short>(item.sequenceNot + displacement);
    entry.preOffset = item.preOffset;
    entry.postOffset = item.postOffset;
    entry.shift = item.shift;
    entry.logic = item.logic;
    entry.sequenceMapOffset = element.number16("SEQMAPOFFSET");
    entry.sequenceMapGroup = element.number16("SEQMAPGROUP", -1);
    panel.sequences->hasGroups |= entry.sequenceMapGroup >= 0;
}

// Reads one list of program buttons. `inList` is the flag that marks the buttons of this list.
void readList(SkinElement list, const char* otherName, bool CoreStlc::*inList, CoreSkel& panel)
{
    for (int i = 0; i < CoreRout::buttons; ++i) {
        SkinElement element = list[CoreAnsx("ITEM") + (i + 1)];
        if (!element && otherName)
            element = list[CoreAnsx(otherName) + (i + 1)];
        if (!element)
            continue;
        panel.sequences->buttonCount = std::max(panel.sequences->buttonCount, i + 1);

        CoreStlc& item = panel.model->programButtons[i];
        item.sequence = panel.sequences->entries[i].sequence = element.number16("SEQUENCE", -1);
        if (item.sequence < 1)
            continue;
        item.*inList = true;
        readItem(element, i, panel);
    }
}

}

void readProgramButtons(SkinElement skin, CoreSkel& panel)
{
    if (const SkinElement buttons = skin["BUTTONS"])
        readList(buttons, nullptr, &CoreStlc::active, panel);
    else
        readList(skin["SETUP"], "PROGRAM", &CoreStlc::active, panel);
    readList(skin["SETUPLED"], "PROGRAM", &CoreStlc::inLedList, panel);

    panel.model->hasProgramButtons = skin.has("BUTTONS") || skin.has("SETUP") || skin.has("SETUPLED");
    panel.model->programButtonCount = panel.sequences->buttonCount;
}
