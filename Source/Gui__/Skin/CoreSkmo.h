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

// Does a skin's text name a picture, or an add-on? Empty, "NULL" and "0" name none.
bool isGiven(const CoreAnsx& name);

// Places on the panel are in pixels from its upper left corner.
struct SkinPoint {
    int x = 0, y = 0;
};
struct SkinArea {
    int left = 0, top = 0, right = 0, bottom = 0;
    bool isEmpty() const { return right <= left || bottom <= top; }
};

// The panel's controls, as the skin describes them, and the pictures that may be replaced while it plays.
namespace CoreSkmd {

struct CorePrlc {    // a slider or knob
    static constexpr int graphicsAtMost = 20;

    bool present = false;
    std::array<CoreAnsx, graphicsAtMost> graphics;           // those that the skin gives, without gaps
    std::array<uint8_t, graphicsAtMost> graphicNumbers{};    // which of the skin's 0 to 19 each one is
    std::atomic<uint8_t> selectedGraphic = 0;         // the number of the one to show; the editor keeps it
    uint8_t shownGraphic = 255;                       // the one it shows, 255 before the first
    std::array<int, graphicsAtMost> quantizeSteps;    // by graphic; −1: it moves without steps

    bool knobMode = false;
    bool horizontalMode = false;
    bool reversed = false;        // its highest value is at the lower end
    bool syncSequence = false;    // a change of its graphic selects its setup item anew
    bool untag = false;           // it shows its value and takes none
    bool noBackground = false;    // the panel doesn't show through it
    SkinArea area;
    int height = 0;      // how far a slider travels; of a knob, the height of one frame
    int priority = 0;    // its layer

    CoreAnsx topLedImage, bottomLedImage;    // the bottom one only with the top one
    SkinPoint topLed, bottomLed;
    bool topLedPresent() const { return isGiven(topLedImage); }

    // The cells that it has in the strip of the controls' texts: −1 for none.
    int displayCharactersFirst = -1, displayCharactersEnd = -1;
    SkinPoint displayAdd{-1, -1};

    int sequence = -1;    // the setup item of its first step; the next steps are the items after it
    double defaultValue = 0.5;

    CorePrlc() { quantizeSteps.fill(-1); }
    int steps() const;                            // of the selected graphic; −1 without steps
    bool isqnt() const { return steps() > 0; }    // does it move in steps?
    int stateAt(double value) const;              // the setup item of a host's value
};

// The nearest of the slider's steps. A reversed slider's position is the mirror image of the host's value, so
// the same call leads from one to the other; without `mirror` a value stays a value.
double cnvsl(const CorePrlc& slider, double value, bool mirror = true);

struct CoreLelc {    // an LED
    CoreAnsx image;
    SkinPoint place;
    int priority = 0;
    double level = 0;    // of a meter's LED, in dB

    bool hasImage() const { return isGiven(image); }
};

struct CoreStlc {    // a setup item, or an extra button
    bool hasButton = true;
    bool active = false;       // a setup item with a button; an extra button with a picture
    bool inLedList = false;    // a setup item that only shows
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
    short conditionalDisplacement = 0;
    short conditionalGuiRefresh = -2;
    short action = -1;
    short mixSlaveAlternative = -1;
    short conditionalMixSlaveAlternative = -1;
    short userPreset = 0;    // above 0: save to that preset; below: load the negated one
};

struct CoreMtlc {    // a meter: a strip of pictures, or a ladder of LEDs
    bool present = false;
    bool levelGiven = false;    // the ladder's last LED has a level
    bool offReversed = false;
    bool levelExact = false;
    bool ledSpeedDisabled = false;
    std::vector<CoreLelc> leds;    // from the lowest level up
    CoreAnsx ledImage;             // the strip
    SkinPoint led;
};

struct CoreSclc {    // a screw
    bool present = false;
    CoreAnsx image;
    SkinPoint place;
};

struct CoreFelc {    // a font: sheets of glyphs
    enum File { font1, negative, font2 };

    CoreArrb<CoreAnsx> files{4};
    short width = -1, height = -1;    // of one glyph in pixels; −1: not given
};

enum iCdynbittypes { addOnPicture = -1, backgroundPicture = 0, itemLedPicture = 1 };

struct CoreDblc {    // a picture that may be replaced
    using Bytes = std::vector<char>;

    CoreAnsx key;    // its name, trimmed and in upper case
    bool pending = false;
    iCdynbittypes type = addOnPicture;
    CoreSptr<const Bytes> data;    // a picture file
    CoreAnsx extra;                // the add-on that it came from
};

// The skin fills the tables; then they stay, but for the sliders' two graphics, which are the editor's. An
// index outside an array reads its default record.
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
    int setupItemCount = 0;    // the largest number of one
    CoreArrb<CoreStlc> setupItems{320};
    bool slidersPresent = false;
    bool sliderMemory = false;
    bool gainMemoryDisabled = false;
    CoreArrb<CorePrlc> sliders{128};    // 8 and 9 are the gains
    CoreArry<CoreFelc> fonts;

    // Pictures that may be replaced. The first call declares a name, the next ones bring pictures for it.
    void adddb(const CoreAnsx& name, iCdynbittypes type, bool takeData = false, int size = 0,
               const char* data = nullptr, const CoreAnsx& extra = {});
    // Those that came since the last call. Who holds `lock` while using them says so.
    std::vector<CoreDblc> getdb(bool lockHeld = false);
    bool isdbl();    // did any come?

    CoreSmph lock;    // guards the pictures

private:
    std::map<CoreAnsx, CoreDblc> pictures;
    bool picturesChanged = false;
};

}
