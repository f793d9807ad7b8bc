#pragma once

#include "CoreSmph.h"

#include <array>
#include <cstdint>
#include <mutex>
#include <vector>

// The records that instance, display and editor exchange as the raw bytes of numbered properties (CorePpwr).

// The ids of these properties, each with the type of its value. "+ index" means: add the index to the id.
// "Announced only" means: the property has no value, and its listeners are only told of the event.
struct PanelProperty {
    enum : int {
        parameter = 100000,      // + index: ParameterRecord; for indices 100 to 108, use anyParameter
        message = 100100,        // CoreDspc::CoreMslc
        pointer = 100101,        // PointerRecord
        snapshot = 100102,       // PanelSnapshot
        clients = 100103,        // a byte: 1 adds an open editor, 0 takes one away
        displayData = 100104,    // doubles: the values of CoreCnst::DISPLAYDATA
        keyboard = 100105,       // a byte: the display wants the keys that are typed
        viewsGo = 100106,        // announced only: the editor closes its window for good
        wheelSteps = 100107,     // WheelSteps
        pictures = 100108,       // announced only: an add-on has brought new pictures
        menuState = 100200,      // + menu: CoreCnst::POPMENUSTATELOC
        menuItems = 100300,      // + menu: all its PopupItems
        menuChoice = 100400,     // + menu: one PopupItem
        // + index: ParameterRecord with `position`, for every index from 0 to 127.
        anyParameter = 101000,
    };
};

// The value of the properties `parameter` and `anyParameter`.
struct ParameterRecord {
    uint8_t direct = 0;           // read: the control moves something on a display page, not the program
    uint8_t touch = 0;            // written, bit 0: the wheel moves this control from now on
    uint8_t writeReported = 0;    // written, bit 0: `reported` is what the host has heard last
    uint8_t unused = 0;           // read: the program has no use for the control
    uint8_t reserved[4] = {};
    double reported = 0;          // last position that the host was told, 0 to 1; below 0: unknown
    uint8_t writePosition = 0;    // written, bit 0: the engine moves the control to `position`
    uint8_t reservedToo[7] = {};
    double position = 0;    // position in the engine, 0 to 1; below 0: the engine's server doesn't answer
};
static_assert(sizeof(ParameterRecord) == 32);

struct PointerRecord {    // the mouse; position in pixels of the editor's frame
    int32_t x = 0;
    int32_t y = 0;
    int32_t leftButton = 0;    // 1 while a press on the display lasts
};
static_assert(sizeof(PointerRecord) == 12);

struct WheelSteps {    // number of steps by which the wheel moves a slider from end to end
    int16_t slider = 0;
    int16_t reserved = 0;
    int32_t steps = 0;
};
static_assert(sizeof(WheelSteps) == 8);

// The engine's state as the editor shows it, published by the controller.
struct PanelSnapshot {
    static constexpr int setupItems = 320;

    int16_t displayFont = 0;
    uint8_t overload = 0;
    uint8_t bypassed = 0;
    uint8_t freshLevels = 0;    // 1: the meters show `levels`; 0: they fall by themselves
    uint8_t indicator = 0;      // 1: a program from a data archive couldn't be loaded
    // 1: the engine's server has gone. Then only the display, the levels and the parameters from 0 to 1 are
    // valid.
    uint8_t lost = 0;
    uint8_t reserved = 0;
    std::array<double, 4> levels{};         // levels in dB
    std::array<float, 128> parameters{};    // positions of the controls, 0 to 1
    std::array<uint8_t, 128> pictures{};    // number of the picture that each knob shows
    std::array<int16_t, 8> ledPairs{};
    int32_t program = 0;
    uint8_t reservedToo[4] = {};
    std::array<double, 16> moreLevels{};           // levels in dB for the other meters, which show followers
    std::array<uint8_t, setupItems> selected{};    // 1 for each selected setup item
    int32_t selectionKey = 0;    // when this changes, the editor sends all its controls again
    uint8_t reservedAtEnd[4] = {};
};
static_assert(sizeof(PanelSnapshot) == 1160);

struct PopupItem {
    int32_t parent = -1;    // index of the parent entry; -1: the item is at the top
    char text[48] = {};     // zero-terminated
};
static_assert(sizeof(PopupItem) == 52);

class CoreCnst {
public:
    // A pop-up menu that the display offers. Positions and sizes are in cells of the display.
    struct POPMENUSTATELOC {
        uint8_t active = 0;
        uint8_t reserved[3] = {};
        int32_t entries = 0;
        int16_t x = 0;
        int16_t y = 0;
        int16_t width = 0;
        int16_t height = 0;
        int16_t itemsPerColumn = 0;
        int16_t reservedToo = 0;
    };

    // The entries of a pop-up menu: first its heading, then the items, each after its parent, and last the
    // current choice. The display replaces the entries while editors read them: both hold the lock.
    struct CorePmcd {
        CoreSmph lock;
        std::vector<PopupItem> items;
    };

    // The character display as the editor draws it: an area for each of its four fonts, with a value for each
    // character, row by row.
    struct DISPLAYDATA {
        struct Area {
            int rows = 0;
            int columns = 0;
            int first = 0;    // index of the area's first value
        };
        std::array<Area, 4> areas{};
        std::vector<double> values;    // glyph's place in the font's picture, 0 to 1; below 0: another font

        int cell(int area, int column, int row) const
        {
            return areas[area].first + row * areas[area].columns + column;
        }
    };
};
static_assert(sizeof(CoreCnst::POPMENUSTATELOC) == 20);
