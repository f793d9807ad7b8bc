#pragma once

#include "CoreSkel.h"
#include "SkinElement.h"

// Readers for the sections of a skin file. Each reader takes the element "SKIN" and fills a part of the
// panel. Values that the skin doesn't give keep their defaults.

void readPanel(SkinElement skin, CoreSkel& panel);             // calls all readers below
void readFonts(SkinElement skin, CoreSkel& panel);             // "FONTS"
void readGlobal(SkinElement skin, CoreSkel& panel);            // "EDIT", "GLOBAL" with its LEDs
void readAddOns(SkinElement skin, CoreSkel& panel);            // "ADDONS"
void readSliders(SkinElement skin, CoreSkel& panel);           // "SLIDERS"
void readPads(SkinElement skin, CoreSkel& panel);              // the XY pads in "SLIDERS"
void readProgramButtons(SkinElement skin, CoreSkel& panel);    // "BUTTONS" or else "SETUP"; also "SETUPLED"
void readExtraButtons(SkinElement skin, CoreSkel& panel);      // "TESSIL4", "VORLAN4"
void readInterfaces(SkinElement skin, CoreSkel& panel);        // "IFACES"
void readMeters(SkinElement skin, CoreSkel& panel);            // "METERS"
void readScrews(SkinElement skin, CoreSkel& panel);            // "SCREWS"

// Fill in the built-in controls, for skins without "SLIDERS" or without "METERS".
void builtInSliders(CoreSkmd::CoreSkmo& model);
void builtInMeters(CoreSkmd::CoreSkmo& model);

// Reads which chains a control is connected to: the first "ROUTING" in `control` names the chain for route
// 0, the second names the chain for route 1, and so on.
void readRoutes(SkinElement control, int index, CoreRout::Routes& routes, int& routeCount);
void readSliderRouting(SkinElement slider, int index, CoreSkel& panel);
