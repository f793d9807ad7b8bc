#include "SkinSections.h"

namespace {

using CoreSkmd::CoreStlc;

// Reads the pictures and places of "BUTTON1" and so on.
template <class More>
void readButtons(SkinElement section, CoreArrb<CoreStlc>& buttons, More readMore)
{
    for (int i = 0; i < static_cast<int>(buttons.size()); ++i)
        if (const SkinElement element = section[CoreAnsx("BUTTON") + (i + 1)]) {
            CoreStlc& button = buttons[i];
            button.buttonImage = element.text("BUTTON");
            button.active = isGiven(button.buttonImage);
            button.button = element.point("BUTTON");
            button.buttonOffImage = element.text("BUTTONOFF");
            readMore(element, button);
        }
}

}

void readExtraButtons(SkinElement skin, CoreSkel& panel)
{
    CoreSkmd::CoreSkmo& model = *panel.model;

    model.tessil4Present = skin.has("TESSIL4");
    readButtons(skin["TESSIL4"], model.tessil4Buttons, [](SkinElement element, CoreStlc& button) {
        button.sequence = static_cast<short>(element.number16("SEQUENCE") - 1);
        button.action = static_cast<short>(element.number16("ACTION") - 1);
    });

    model.vorlan4Present = skin.has("VORLAN4");
    readButtons(skin["VORLAN4"], model.vorlan4Buttons,
                [](SkinElement element, CoreStlc& button) { button.buttonOff = element.point("BUTTONOFF"); });
}

void readScrews(SkinElement skin, CoreSkel& panel)
{
    CoreSkmd::CoreSkmo& model = *panel.model;
    model.screwsPresent = skin.has("SCREWS");
    for (int i = 0; i < static_cast<int>(model.screws.size()); ++i)
        if (const SkinElement screw = skin["SCREWS"][CoreAnsx("SCREW") + (i + 1)])
            model.screws[i] = {.present = true, .image = screw.text("LED"), .place = screw.point("LED")};
}
