#pragma once

#include "CoreIfmp.h"
#include "CoreRout.h"
#include "CoreSkmo.h"

// Numbers of the whole panel; −1 where the skin gives none. A margin or size is in pixels, "chars" are cells.
struct SkinLayout : std::array<int, 34> {
    enum Index {
        displayX,
        displayY,
        displayAddX,    // "Add": the additional strip, with the controls' texts
        displayAddY,
        displayTop,
        displayBottom,
        displayLeft,
        displayRight,
        displayAddChars,
        displayAddTop,
        displayAddBottom,
        displayAddLeft,
        displayAddRight,
        displayMiniCharsX,
        displayMiniCharsY,
        overflowLedX,
        overflowLedY,
        overflowLedOffX,
        overflowLedOffY,
        overflowLedFrames,
        bypassLedX,
        bypassLedY,
        bypassLedOffX,
        bypassLedOffY,
        bypassLedFrames,
        rackMinX,
        rackMinY,
        rackRuWidth,
        rackRuHeight,
        presetsMenuMinX,    // from 0 up: there is a presets menu
        presetsMenuMaxX,
        presetsMenuMinY,
        presetsMenuMaxY,
        presetsMenuDisableLast
    };
    SkinLayout() { fill(-1); }
};

struct MAPLOC {    // a point of a pad, and the values that two controls have there
    int x = 0, y = 0;
    double controlX = 0, controlY = 0;
};

struct CorePdlc {    // an XY pad
    bool present = false;
    CoreAnsx graphic;
    SkinArea area;
    int sliderX = -1, sliderY = -1;          // the sliders that it moves; −1: none
    int mapSliderX = -1, mapSliderY = -1;    // those that follow its map
    std::vector<MAPLOC> anchors;
};

struct CoreAdmp {    // an add-on
    CoreAnsx rootName = "NULL";
    SkinLayout layout;    // of its presets menu alone

    bool present() const { return isGiven(rootName); }
};

// What the setup items stand for, by item. The engine and the display go by it.
struct CoreStma {
    struct Entry {
        short sequence = -1;       // the program that lights the item
        short sequenceNot = -1;    // or the only one that doesn't, from 0 up
        short preOffset = 0;
        short postOffset = 0;
        short shift = -1;
        short logic = -1;
        short sequenceMapOffset = 0;
        short sequenceMapGroup = -1;
    };

    bool hasGroups = false;    // any entry with a group from 0 up
    int itemCount = 0;         // the largest number of an item
    CoreArrb<Entry> entries{320};
};

// The panel as a whole, and the tables of its controls. Readers keep the tables as long as they like.
struct CoreSkel {
    bool edit = false;               // the display edits chain 0 in place of the default one
    CoreArry<CoreAnsx> fontNames;    // at least one
    bool global = false;             // the skin has a "GLOBAL" section: without it the LEDs here don't count
    CoreAnsx background = "NULL";
    CoreAnsx rackBackground;
    bool display = true;    // there is a text display
    SkinLayout layout;

    CoreAnsx overflowLedImage = "NULL", overflowLedOffImage = "NULL";
    CoreAnsx bypassLedImage = "NULL", bypassLedOffImage = "NULL";
    CoreAnsx bypassButtonImage = "NULL";
    SkinPoint bypassButton;
    bool hasOverflowLed() const { return isGiven(overflowLedImage); }
    bool hasBypassLed() const { return isGiven(bypassLedImage); }
    bool hasBypassButton() const { return isGiven(bypassButtonImage); }

    int textColour = 0, backgroundColour = 0;
    std::array<CorePdlc, 2> pads;
    std::array<CoreAdmp, 4> addOns;
    // The engine's number for each slider. One outside 0 to 127 is neither shown nor sent.
    std::array<short, 128> parameterIndex;

    CoreSptr<CoreRout> routing = std::make_shared<CoreRout>();
    CoreSptr<CoreStma> sequences = std::make_shared<CoreStma>();
    CoreSptr<CoreIfmp> interfaces = std::make_shared<CoreIfmp>();
    CoreSptr<CoreSkmd::CoreSkmo> model = std::make_shared<CoreSkmd::CoreSkmo>();

    CoreSkel()
    {
        for (size_t i = 0; i < parameterIndex.size(); ++i)
            parameterIndex[i] = static_cast<short>(i);
    }
};
