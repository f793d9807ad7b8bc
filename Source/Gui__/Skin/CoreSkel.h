#pragma once

#include "CoreIfmp.h"
#include "CoreRout.h"
#include "CoreSkmo.h"

// Numbers that describe the panel as a whole, −1 by default. Places, margins and sizes are in pixels. Names
// with "Chars" count cells of the character display, and names with "Frames" count the images of an LED.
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
        presetsMenuMinX,    // area of the pop-up menu for programs, or for an add-on
        presetsMenuMaxX,
        presetsMenuMinY,
        presetsMenuMaxY,
        presetsMenuDisableLast    // above 0: the menu has no heading entry
    };
    SkinLayout() { fill(-1); }
};

struct MAPLOC {    // an anchor of an XY pad: a point with values for two further sliders
    int x = 0, y = 0;
    double controlX = 0, controlY = 0;
};

struct CorePdlc {    // an XY pad
    bool present = false;
    CoreAnsx graphic;
    SkinArea area;
    int sliderX = -1, sliderY = -1;          // sliders that the pad sets; −1 for no slider
    int mapSliderX = -1, mapSliderY = -1;    // sliders that get the anchors' values; −1 for no slider
    std::vector<MAPLOC> anchors;
};

struct CoreAdmp {    // an add-on: its pictures can replace pictures of the panel
    CoreAnsx rootName = "NULL";
    SkinLayout layout;    // only the numbers from presetsMenuMinX on are used, for the add-on's menu

    bool present() const { return isGiven(rootName); }
};

// What the panel's program buttons select. A press selects the button's program, and the button's lights show
// whether this program is selected. A button can also stand for one bit of the program's number: a press
// changes this bit, and the lights show the bit.
struct CoreStma {
    struct Entry {
        short sequence = -1;    // number of the button's program; for a bit, see `preOffset`
        // Only used if CoreStlc::sequenceNot is 0 or above: the lights are on unless the program with this
        // number is selected.
        short sequenceNot = -1;
        short preOffset = 0;     // the lights are on if the bit equals `sequence` + `preOffset` (0 or 1)
        short postOffset = 0;    // subtracted from the program's number before its bits are read
        short shift = -1;        // the button's bit, counted from 0; −1: the button stands for a program
        short logic = -1;        // what a press does: 1 switches the lights on, 0 off, −1 flips the bit
        // One button of each group is selected. The program's number is the sum of the selected buttons'
        // offsets.
        short sequenceMapOffset = 0;
        short sequenceMapGroup = -1;    // number of the button's group; −1 for no group
    };

    bool hasGroups = false;
    int buttonCount = 0;    // highest number of a program button, counted from 1
    CoreArrb<Entry> entries{320};
};

// The panel that a skin describes: background, LEDs and display, and the tables of its controls. The tables
// are shared, so that their readers can outlive the skin.
struct CoreSkel {
    bool edit = false;               // whether the display edits a single chain, not the whole engine
    CoreArry<CoreAnsx> fontNames;    // names of the character display's fonts; there is at least one
    bool global = false;             // whether the skin file has a section "GLOBAL"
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
    // For each slider, the number of the engine's control that the slider changes. If that number is outside
    // 0 to 127, the slider neither shows nor sends values.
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
