#pragma once

#include "CoreAnsx.h"
#include "CoreArry.h"
#include "CoreSmph.h"
#include "CoreSptr.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <map>
#include <vector>

// Returns whether a text of the skin names anything, such as a picture. "NULL", "0" and empty texts don't.
bool isGiven(const CoreAnsx& name);

// Places on the panel are in pixels from its upper left corner.
struct SkinPoint {
    int x = 0, y = 0;
};
struct SkinArea {
    int left = 0, top = 0, right = 0, bottom = 0;
    bool isEmpty() const { return right <= left || bottom <= top; }
};

// The panel's controls, as the skin describes them, and the pictures that add-ons can replace.
namespace CoreSkmd {

struct CorePrlc {    // a slider or knob
    static constexpr int graphicsAtMost = 20;

    bool present = false;
    std::array<CoreAnsx, graphicsAtMost> graphics;           // names of the slider's pictures, without gaps
    std::array<uint8_t, graphicsAtMost> graphicNumbers{};    // pictures' numbers in the skin file, 0 to 19
    std::atomic<uint8_t> selectedGraphic = 0;         // number of the picture to show; the editor sets it
    uint8_t shownGraphic = 255;                       // number of the picture on the panel; 255: none yet
    std::array<int, graphicsAtMost> quantizeSteps;    // steps of the slider with each picture; −1: continuous

    bool knobMode = false;
    bool horizontalMode = false;
    bool reversed = false;        // the host's value is 1 minus the position on the panel
    bool syncSequence = false;    // when the picture changes, the value's setup item is selected again
    bool untag = false;           // the knob only shows its value: the mouse can't move it
    bool noBackground = false;    // the panel's background isn't drawn behind the handle
    SkinArea area;
    int height = 0;      // travel of a slider, or height of one image in a knob's strip, in pixels
    int priority = 0;    // layer on the panel: 1 is in front of all others, 0 behind them

    CoreAnsx topLedImage, bottomLedImage;    // without a top LED, the bottom LED is ignored
    SkinPoint topLed, bottomLed;
    bool topLedPresent() const { return isGiven(topLedImage); }

    // The cells that the slider has in the display's strip of texts (−1 if it has no cells), and where these
    // cells are on the panel.
    int displayCharactersFirst = -1, displayCharactersEnd = -1;
    SkinPoint displayAdd{-1, -1};

    int sequence = -1;    // setup item that the first step selects; the next steps select the items after it
    double defaultValue = 0.5;

    CorePrlc() { quantizeSteps.fill(-1); }
    int steps() const;    // returns the number of steps with the selected picture; −1: continuous
    bool isqnt() const { return steps() > 0; }    // returns whether the slider moves in steps
    int stateAt(double value) const;              // returns the setup item that a host's value selects
};

// Returns `value` rounded to the nearest of the slider's steps. With `mirror`, also converts between the
// host's value and the position on the panel: for a reversed slider, one is 1 minus the other.
double cnvsl(const CorePrlc& slider, double value, bool mirror = true);

struct CoreLelc {    // an LED
    CoreAnsx image;
    SkinPoint place;
    int priority = 0;
    double level = 0;    // dB above which a meter's LED is lit

    bool hasImage() const { return isGiven(image); }
};

struct CoreStlc {    // a setup item: a button that selects a program, with its lights; or an extra button
    bool hasButton = true;
    bool active = false;       // "BUTTONS" or "SETUP" lists the setup item, or the extra button has a picture
    bool inLedList = false;    // "SETUPLED" lists the setup item, whose button loads the next program
    // The next six numbers are those of CoreStma::Entry, but without CoreRout::buttonDisplacement.
    short sequence = -1;
    short sequenceNot = -1;
    short preOffset = 0;
    short postOffset = 0;
    short shift = -1;
    short logic = -1;
    CoreAnsx buttonImage, buttonOffImage;
    SkinPoint button, buttonOff;
    std::array<CoreLelc, 4> leds;
    int priority = 0;
    // If PanelSnapshot::selectionKey is conditionalGuiRefresh, a press selects a second item, too. The number
    // of that item is higher by conditionalDisplacement.
    short conditionalDisplacement = 0;
    short conditionalGuiRefresh = -2;
    short action = -1;
    short mixSlaveAlternative = -1;    // slider that a press moves to the item's step; −1 for no slider
    // A second slider that a press moves, if PanelSnapshot::selectionKey is conditionalGuiRefresh.
    short conditionalMixSlaveAlternative = -1;
    short userPreset = 0;    // user preset that a press saves (above 0), or loads (below 0, negated)
};

struct CoreMtlc {    // a meter: a strip of images, or a ladder of LEDs
    bool present = false;
    bool levelGiven = false;          // the LEDs have levels; only the last LED in the skin file is checked
    bool offReversed = false;         // while no new levels come, a follower's meter rises instead of falling
    bool levelExact = false;          // an LED is also lit at exactly its level, and the lowest LED always
    bool ledSpeedDisabled = false;    // the meter doesn't fall by itself while no new levels come
    std::vector<CoreLelc> leds;       // LEDs by rising level; without levels, in the skin file's order
    CoreAnsx ledImage;                // picture with the strip of images
    SkinPoint led;
};

struct CoreSclc {    // a screw
    bool present = false;
    CoreAnsx image;
    SkinPoint place;
};

struct CoreFelc {    // a font: names of the pictures that contain its glyphs
    enum File { font1, negative, font2 };

    CoreArrb<CoreAnsx> files{4};
    short width = -1, height = -1;    // size of a glyph in pixels; −1 if the skin gives no size
};

enum iCdynbittypes { addOnPicture = -1, backgroundPicture = 0, itemLedPicture = 1 };

struct CoreDblc {    // a picture that add-ons can replace
    using Bytes = std::vector<char>;

    CoreAnsx key;            // the picture's name, trimmed and in upper case
    bool pending = false;    // getdb hasn't returned `data` yet
    iCdynbittypes type = addOnPicture;
    CoreSptr<const Bytes> data;    // content of a picture file
    CoreAnsx extra;                // the choice in an add-on's menu that brought `data`
};

// The panel's controls. CoreSkin fills the tables, which then stay constant, except for the sliders' selected
// and shown graphics: the editor writes those. Reading outside a table gives a default record.
class CoreSkmo {
public:
    bool metersPresent = false;
    bool meterGroupMode = false;
    CoreArrb<CoreMtlc> meters{20};
    bool vorlan4Present = false;
    CoreArrb<CoreStlc> vorlan4Buttons{2};
    bool tessil4Present = false;
    CoreArrb<CoreStlc> tessil4Buttons{11};
    bool screwsPresent = false;
    CoreArrb<CoreSclc> screws{4};
    bool setupListsPresent = false;
    int setupItemCount = 0;    // highest number of a setup item, counted from 1
    CoreArrb<CoreStlc> setupItems{320};
    bool slidersPresent = false;
    bool sliderMemory = false;          // a program that a setup item selects brings its slider positions
    bool gainMemoryDisabled = false;    // a program that a setup item selects doesn't bring its gains
    CoreArrb<CorePrlc> sliders{128};    // sliders 8 and 9 are the gains
    CoreArry<CoreFelc> fonts;

    // Pictures that can be replaced; any thread may call these operations

    // The first call for a name declares the picture. Later calls with `takeData` replace it with the content
    // of a picture file.
    void adddb(const CoreAnsx& name, iCdynbittypes type, bool takeData = false, int size = 0,
               const char* data = nullptr, const CoreAnsx& extra = {});
    // Returns the pictures that were replaced since the last call. With `lockHeld`, the caller holds `lock`.
    std::vector<CoreDblc> getdb(bool lockHeld = false);
    bool isdbl();    // returns whether pictures were replaced since the last getdb

    CoreSmph lock;    // guards the pictures

private:
    std::map<CoreAnsx, CoreDblc> pictures;
    bool picturesChanged = false;
};

}
