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
    std::array<CoreAnsx, graphicsAtMost> graphics;           // names of the slider's pictures
    std::array<uint8_t, graphicsAtMost> graphicNumbers{};    // their numbers in the skin file, 0 to 19
    std::atomic<uint8_t> selectedGraphic = 0;            // number of the picture to show; the editor sets it
    uint8_t shownGraphic = 255;                          // number of the picture on the panel; 255: none yet
    std::array<int, graphicsAtMost> detentsOfGraphic;    // detents for each picture; −1: continuous

    bool knobMode = false;
    bool horizontalMode = false;
    bool reversed = false;        // whether the host's value is 1 minus the position on the panel
    bool syncSequence = false;    // whether the knob selects its program again when its picture changes
    bool untag = false;           // whether the knob only shows its value, and can't be turned
    bool noBackground = false;    // whether to leave out the panel's background behind the handle
    SkinArea area;
    int height = 0;      // travel of a slider, or height of one image in a knob's strip, in pixels
    int priority = 0;    // layer on the panel: 1 is the frontmost, 0 is behind all others

    CoreAnsx topLedImage, bottomLedImage;    // without a top LED, the bottom LED is ignored
    SkinPoint topLed, bottomLed;
    bool topLedPresent() const { return isGiven(topLedImage); }

    // The slider's columns in the display's strip of texts: the first column, and the column after the last
    // one. Both are −1 if the slider has no columns there.
    int displayCharactersFirst = -1, displayCharactersEnd = -1;
    SkinPoint displayAdd{-1, -1};    // place of these columns on the panel

    int sequence = -1;    // program button that detent 1 selects; detent 2 selects the next button, and so on
    double defaultValue = 0.5;

    CorePrlc() { detentsOfGraphic.fill(-1); }
    int detents() const;    // returns in how many positions the slider stops; −1: continuous
    bool isqnt() const { return detents() > 0; }    // returns whether the slider has detents
    int stateAt(double value) const;    // returns the program button that the host's value selects
};

// Returns `value` rounded to the nearest of the slider's detents. If `mirror` is true and the slider is
// reversed, returns 1 minus the rounded value: this converts between the host's value and the position on the
// panel.
double cnvsl(const CorePrlc& slider, double value, bool mirror = true);

struct CoreLelc {    // an LED
    CoreAnsx image;
    SkinPoint place;
    int priority = 0;
    double level = 0;    // dB above which a meter's LED is lit

    bool hasImage() const { return isGiven(image); }
};

struct CoreStlc {    // a program button: it selects a program, and has lights; or an extra button
    bool hasButton = true;
    // For a program button: whether the skin's list "BUTTONS" or "SETUP" gives it a program. For an extra
    // button: whether it has a picture.
    bool active = false;
    // Whether the skin's list "SETUPLED" gives the program button a program. A press then loads the next
    // program.
    bool inLedList = false;
    // CoreStma::Entry explains the next six numbers. Its own `sequence` and `sequenceNot` are the numbers
    // here plus CoreRout::buttonDisplacement.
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
    // A press also selects a second program button if PanelSnapshot::selectionKey equals
    // conditionalGuiRefresh. The second button's number is higher by conditionalDisplacement.
    short conditionalDisplacement = 0;
    short conditionalGuiRefresh = -2;
    short action = -1;
    short mixSlaveAlternative = -1;    // slider that a press sets to this button's detent; −1: no slider
    // A second slider that a press sets if PanelSnapshot::selectionKey equals conditionalGuiRefresh.
    short conditionalMixSlaveAlternative = -1;
    short stateFile = 0;    // n: a press saves state file n; −n: a press loads state file n
};

struct CoreMtlc {    // a meter: a strip of images, or a ladder of LEDs
    bool present = false;
    bool levelGiven = false;          // whether the skin gives the LEDs' levels, judged by the last LED
    bool offReversed = false;         // whether a follower's meter rises, not falls, without fresh levels
    bool levelExact = false;          // whether an LED is lit at exactly its level, not only above it
    bool ledSpeedDisabled = false;    // whether to switch off the gradual fall without fresh levels
    std::vector<CoreLelc> leds;       // LEDs, sorted by rising level; without levels, by number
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

enum iCdynbittypes { addOnPicture = -1, backgroundPicture = 0, programLedPicture = 1 };

struct CoreDblc {    // a picture that add-ons can replace
    using Bytes = std::vector<char>;

    CoreAnsx key;            // the picture's name, trimmed and in upper case
    bool pending = false;    // whether getdb has yet to return `data`
    iCdynbittypes type = addOnPicture;
    CoreSptr<const Bytes> data;    // content of a picture file
    CoreAnsx extra;                // entry of the add-on's menu that `data` belongs to
};

// The panel's controls. CoreSkin fills the tables. After that, only `selectedGraphic` and `shownGraphic` of
// the sliders change: the editor writes them. Reading outside a table gives a default record.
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
    bool hasProgramButtons = false;
    int programButtonCount = 0;    // highest number of a program button, counted from 1
    CoreArrb<CoreStlc> programButtons{320};
    bool slidersPresent = false;
    bool sliderMemory = false;    // whether a program button also sets the sliders to its program's values
    bool gainMemoryDisabled = false;    // whether a program button leaves the gains as they are
    CoreArrb<CorePrlc> sliders{128};    // sliders 8 and 9 are the gains
    CoreArry<CoreFelc> fonts;

    // Pictures that can be replaced; any thread may call these operations

    // The first call for a name only registers the picture. Later calls with `takeData` replace it with
    // `data`, the content of a picture file.
    void adddb(const CoreAnsx& name, iCdynbittypes type, bool takeData = false, int size = 0,
               const char* data = nullptr, const CoreAnsx& extra = {});
    // Returns the pictures that were replaced since the last call. `lockHeld` must be true if the caller
    // already holds `lock`.
    std::vector<CoreDblc> getdb(bool lockHeld = false);
    bool isdbl();    // returns whether pictures were replaced since the last getdb

    CoreSmph lock;    // guards the pictures

private:
    std::map<CoreAnsx, CoreDblc> pictures;
    bool picturesChanged = false;
};

}
