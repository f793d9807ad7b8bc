#pragma once

#include "CoreSkel.h"
#include "SkinElement.h"

// The sections of a skin file. Each reader takes the element "SKIN" and fills its part of the panel; what the
// skin doesn't have stays as the panel starts.

void readFonts(SkinElement skin, CoreSkel& panel);           // "FONTS"
void readGlobal(SkinElement skin, CoreSkel& panel);          // "EDIT", "GLOBAL" with its LEDs
void readAddOns(SkinElement skin, CoreSkel& panel);          // "ADDONS"
void readSliders(SkinElement skin, CoreSkel& panel);         // "SLIDERS"
void readPads(SkinElement skin, CoreSkel& panel);            // the pads among them
void readSetupItems(SkinElement skin, CoreSkel& panel);      // "BUTTONS" or "SETUP", "SETUPLED"
void readExtraButtons(SkinElement skin, CoreSkel& panel);    // "TESSIL4", "VORLAN4"
void readInterfaces(SkinElement skin, CoreSkel& panel);      // "IFACES"
void readMeters(SkinElement skin, CoreSkel& panel);          // "METERS"
void readScrews(SkinElement skin, CoreSkel& panel);          // "SCREWS"

// What stands in for missing "SLIDERS" and "METERS".
void builtInSliders(CoreSkmd::CoreSkmo& model);
void builtInMeters(CoreSkmd::CoreSkmo& model);

// The chains of a control: each "ROUTING" of its element takes the next slot, as far as there are slots.
void readRoutes(SkinElement control, int index, CoreRout::Slots& routes, int& slotsUsed);
void readSliderRouting(SkinElement slider, int index, CoreSkel& panel);
