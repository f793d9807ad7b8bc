#pragma once

#include "CorePpwr.h"

#include <array>
#include <cstdint>
#include <mutex>
#include <optional>
#include <span>
#include <vector>

// Instance, display and editor exchange these records as values of numbered properties (CorePpwr).

// The ids of these properties, each with the type of its value. "+ index" means: add the index to the id. An
// "event" has no value: to send it, notify its listeners (CorePpwr::prchg).
struct PanelProperty {
    enum : int {
        parameter = 100000,      // + index: ParameterRecord; for indices 100 to 108, use anyParameter
        message = 100100,        // CoreDspc::CoreMslc
        pointer = 100101,        // PointerRecord
        snapshot = 100102,       // PanelSnapshot
        clients = 100103,        // a byte: write 1 when an editor opens, and 0 when it closes
        displayData = 100104,    // doubles: the values of CoreCnst::DISPLAYDATA
        keyboard = 100105,       // a byte: 1 while the display receives typed keys
        viewsGo = 100106,        // event: editors must close, and stay closed
        wheelSteps = 100107,     // WheelSteps
        pictures = 100108,       // event: an add-on may have changed pictures
        // Add the index of a pop-up menu to the next three ids.
        menuState = 100200,     // CoreCnst::POPMENUSTATELOC
        menuItems = 100300,     // all PopupItems of the menu
        menuChoice = 100400,    // the PopupItem that the user has chosen
        // Like `parameter`, but has all indices from 0 to 127, and also returns `position`.
        anyParameter = 101000,
    };
};

// The value of the properties `parameter` and `anyParameter`.
struct ParameterRecord {
    uint8_t direct = 0;           // 1: a page of the display uses the control for itself
    uint8_t touch = 0;            // set bit 0 to let the mouse wheel change this control
    uint8_t writeReported = 0;    // set bit 0 to write `reported`
    uint8_t unused = 0;           // 1: the program doesn't use the control
    uint8_t reserved[4] = {};
    double reported = 0;          // position last reported to the host, 0 to 1; below 0: unknown
    uint8_t writePosition = 0;    // set bit 0 to set the control to `position`
    uint8_t reservedToo[7] = {};
    double position = 0;    // current position of the control, 0 to 1; below 0: the server doesn't answer
};
static_assert(sizeof(ParameterRecord) == 32);

struct PointerRecord {    // position of the mouse, in pixels of the editor's frame
    int32_t x = 0;
    int32_t y = 0;
    int32_t leftButton = 0;    // 1 while the button is held after a press on the display
};
static_assert(sizeof(PointerRecord) == 12);

struct WheelSteps {    // number of wheel steps from one end of a slider to the other
    int16_t slider = 0;
    int16_t reserved = 0;
    int32_t steps = 0;
};
static_assert(sizeof(WheelSteps) == 8);

// The engine's state as the editor shows it, published by the controller.
struct PanelSnapshot {
    static constexpr int programButtons = 320;

    int16_t displayFont = 0;
    uint8_t overload = 0;
    uint8_t bypassed = 0;
    uint8_t freshLevels = 0;    // 1: the meters show `levels`; 0: they fall gradually
    uint8_t indicator = 0;      // 1: a program from a data archive couldn't be loaded
    // 1: the engine's server is lost. Then `program`, `pictures` and `selected` can be out of date, and
    // `parameters` below 0 are unknown.
    uint8_t lost = 0;
    uint8_t reserved = 0;
    std::array<double, 4> levels{};         // levels in dB
    std::array<float, 128> parameters{};    // positions of the controls, 0 to 1
    std::array<uint8_t, 128> pictures{};    // number of the picture that each knob shows
    std::array<int16_t, 8> ledPairs{};
    int32_t program = 0;
    uint8_t reservedToo[4] = {};
    std::array<double, 16> moreLevels{};               // levels in dB for the meters of envelope followers
    std::array<uint8_t, programButtons> selected{};    // 1 for each button whose program is selected
    int32_t selectionKey = 0;    // if this changes, the editor reports the controls to the host again
    uint8_t reservedAtEnd[4] = {};
};
static_assert(sizeof(PanelSnapshot) == 1160);

struct PopupItem {
    int32_t parent = -1;    // index of the parent entry; -1: the item is at the top level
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

    // The entries of a pop-up menu: first the heading, then the items, and last the current choice. An item
    // follows its parent. Hold `lock` to read or change the entries.
    struct CorePmcd {
        CoreSmph lock;
        std::vector<PopupItem> items;
    };

    // The content of the character display. For each of its four fonts, there is an area with one value for
    // each character, row by row.
    struct DISPLAYDATA {
        struct Area {
            int rows = 0;
            int columns = 0;
            int first = 0;    // index of the area's first value
        };
        std::array<Area, 4> areas{};
        // Position of each glyph in its font's picture, 0 to 1. -1: another font shows this character.
        std::vector<double> values;

        int cell(int area, int column, int row) const
        {
            return areas[area].first + row * areas[area].columns + column;
        }
    };
};
static_assert(sizeof(CoreCnst::POPMENUSTATELOC) == 20);

// The functions below pass records to and from an instance. The instance may be null: then nothing is
// written, and nothing is read.

// The editor's calls, under the instance's lock for properties

// Reads as many records as the property has and `records` has room for, and returns their number.
template <class Record>
size_t readRecords(CorePpwr* instance, int id, std::span<Record> records)
{
    if (!instance || records.empty())
        return 0;
    unsigned copied = 0;
    const int result =
        instance->wgprp(id, 0, 0, records.data(), static_cast<unsigned>(records.size_bytes()), copied);
    return result == CorePpwr::done ? copied / sizeof(Record) : 0;
}

template <class Record>
bool readRecord(CorePpwr* instance, int id, Record& record)    // returns whether there was a whole record
{
    return readRecords(instance, id, std::span(&record, 1)) == 1;
}

template <class Record>
void writeRecord(CorePpwr* instance, int id, const Record& record)
{
    if (instance)
        instance->wsprp(id, 0, 0, &record, sizeof record);
}

// The calls of the display and the controller, without that lock: its holder may be waiting for the engine

// Writes a record, and notifies the property's listeners.
template <class Record>
void publishRecord(CorePpwr* instance, int id, const Record& record)
{
    if (!instance)
        return;
    instance->stprp(id, 0, 0, &record, sizeof record);
    instance->prchg(id, 0, 0);
}

// Returns the mouse pointer as the editor last reported it, or nothing if the instance lacks it.
inline std::optional<PointerRecord> pointerOf(CorePpwr* instance)
{
    PointerRecord pointer;
    unsigned copied = 0;
    if (!instance ||
        instance->gtprp(PanelProperty::pointer, 0, 0, &pointer, sizeof pointer, copied) != CorePpwr::done)
        return {};
    return pointer;
}
