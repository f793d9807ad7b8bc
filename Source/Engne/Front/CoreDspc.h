#pragma once

#include "CoreSmph.h"

#include <cstdint>
#include <deque>

// A queue of what users do on the panel, as messages to the display. The editor and the host add messages on
// their threads, and the display takes them in its passes.
class CoreDspc {
public:
    struct CoreMslc {
        enum Kind : int16_t { click, key, bypass, wheel, state, notice };

        int16_t kind = click;
        int16_t reserved = 0;
        int32_t index = -1;    // number of the host's parameter, if the host has moved it; otherwise -1
        // Click: column; key: character; bypass: 1 if a button sent it; wheel: distance; state: setup item,
        // or -1 for the next program; notice: extra button, 0 or 1.
        int32_t value = 0;
        int32_t value2 = -1;    // click: row; state: another setup item to select after this one, or -1
        int32_t value3 = 0;     // click: x in pixels; state with `value` -1: the setup item
        union {
            int32_t y = 0;             // click: y in pixels
            struct {                   // fields of a state message
                int16_t preset;        // above 0: preset to save to; below 0: preset to load, negated
                uint8_t loadmemory;    // 1: the controls get the program's positions; 0: they stay
                uint8_t latched;       // 1: from a button that sends two messages, of which the second counts
            };
        };
        uint8_t loadgain = 0;    // 1: the two gains stay where they are
        // 1: newer state messages replace this message. If `index` isn't -1, only those with this `index` do.
        uint8_t coalesce = 0;
        int16_t reservedToo = 0;
    };

    void addms(const CoreMslc& message);    // adds a message; drops the oldest one if 10,000 wait

    // Takes the oldest message of a kind. With `all`, takes all messages of that kind, and returns the newest
    // in `message`. An `index` of 0 or more asks only for messages with that index. Returns false if there
    // was no such message.
    bool getms(int16_t kind, CoreMslc& message, bool all, int32_t index);
    void clrms(int16_t kind, int count);    // drops the newest messages of a kind; all if `count` is below 1

private:
    static constexpr size_t longest = 10'000;    // most messages that can wait

    CoreSmph lock;
    std::deque<CoreMslc> messages;    // oldest first
};
static_assert(sizeof(CoreDspc::CoreMslc) == 28);
