#pragma once

#include "CoreIfmp.h"
#include "CoreRout.h"
#include "CoreSkmo.h"

// Numbers that describe the panel as a whole. A missing number is −1, or 0 for the place of an LED that has a
// picture. Places, margins and sizes are in pixels. "Chars" counts cells of the character display, "Frames"
// the images of an LED.
struct SkinLayout : std::array<int, 34> {
    enum Index {
        displayX,
        displayY,
        displayAddX,    // "Add": the display's additional strip, with the controls' texts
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
        displayMiniCharsX,    // size of the display's main area, in cells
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
        presetsMenuMinX,    // area of the menu on the panel; if given, the program menu lists presets
        presetsMenuMaxX,
        presetsMenuMinY,
        presetsMenuMaxY,
        presetsMenuDisableLast    // the menu has no heading if this is above 0
    };
    SkinLayout() { fill(-1); }
};

struct MAPLOC {    // a point of an XY pad, in pixels of the panel, and the map sliders' values there
    int x = 0, y = 0;
    double controlX = 0, controlY = 0;
};

struct CorePdlc {    // an XY pad
    bool present = false;
    CoreAnsx graphic;
    SkinArea area;
    int sliderX = -1, sliderY = -1;          // sliders that the pad moves; −1 for no slider
    int mapSliderX = -1, mapSliderY = -1;    // sliders whose values the anchors give ("map sliders"), or −1
    std::vector<MAPLOC> anchors;
};

struct CoreAdmp {    // an add-on: its pictures can replace pictures of the panel
    CoreAnsx rootName = "NULL";
    SkinLayout layout;    // only the numbers presetsMenu… are used, for the add-on's menu

    bool present() const { return isGiven(rootName); }
};

// What the panel's setup items stand for. A setup item has a button that selects a program, and lights that
// show that this program is selected. An item can also stand for a single bit of the program's number.
struct CoreStma {
    struct Entry {
        short sequence = -1;    // number of the program that lights the item
        // Used only if CoreStlc::sequenceNot is 0 or above: then all programs light the item, except the
        // program with this number.
        short sequenceNot = -1;
        short preOffset = 0;     // the bit's value is `sequence` + `preOffset`
        short postOffset = 0;    // subtracted from the program's number before its bits are read
        short shift = -1;        // number of the bit; −1: the item stands for the whole number
        short logic = -1;    // a press sets the bit's value (1) or the opposite (0), or flips the bit (−1)
        short sequenceMapOffset = 0;    // what an item of a group adds to the program's number
        short sequenceMapGroup = -1;    // group of items of which one is selected at a time; −1 for no group
    };

    bool hasGroups = false;    // whether any item belongs to a group
    int itemCount = 0;         // highest item number, counted from 1
    CoreArrb<Entry> entries{320};
};

// The panel that a skin describes: background, LEDs and display, and the tables of its controls. The tables
// are shared, so that their readers can outlive the skin.
struct CoreSkel {
    bool edit = false;               // whether the display edits a single chain, not the whole engine
    CoreArry<CoreAnsx> fontNames;    // names of the character display's fonts; there is at least one
    bool global = false;    // whether the skin has "GLOBAL"; if not, the LEDs below have built-in places
    CoreAnsx background = "NULL";
    CoreAnsx rackBackground;
    bool display = true;    // whether the panel has a character display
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
    // For each slider, the number of the engine's control that the slider moves. If that number is outside 0
    // to 127, the slider neither shows nor sends values.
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
