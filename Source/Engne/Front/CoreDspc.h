#pragma once

#include "CoreSmph.h"

#include <cstdint>
#include <deque>

// What people do to the panel, on its way to the display: editor and host post messages from their threads,
// and the display takes them in its next pass.
class CoreDspc {
public:
    struct CoreMslc {
        enum Kind : int16_t { click, key, bypass, wheel, state, notice };

        int16_t kind = click;
        int16_t reserved = 0;
        int32_t index = -1;    // the host's parameter number, where a host moved it
        int32_t value =
            0;    // click: column; key: its character; bypass: 1 for a pressed button; wheel: distance
        int32_t value2 = -1;    // click: row; state: what is posted as the next state, or -1
        int32_t value3 = 0;     // click: x in pixels
        union {
            int32_t y = 0;         // click: pixels
            struct {               // state
                int16_t preset;    // above 0: save to that one; below: load the negated one
                uint8_t loadmemory;
                uint8_t latched;    // of two such messages, only the second counts
            };
        };
        uint8_t loadgain = 0;
        uint8_t coalesce = 0;    // newer messages of the same index replace this one
        int16_t reservedToo = 0;
    };

    void addms(const CoreMslc& message);    // drops the oldest when nobody has taken any for a long time

    // Takes the oldest message of that kind, and with `all` every one, of which `message` is the newest then.
    // An index of 0 or more asks for messages with that index alone. False: there was none.
    bool getms(int16_t kind, CoreMslc& message, bool all, int32_t index);
    void clrms(int16_t kind, int count);    // drops the newest of a kind; all for a count below 1

private:
    static constexpr size_t longest = 10'000;

    CoreSmph lock;
    std::deque<CoreMslc> messages;    // oldest first
};
static_assert(sizeof(CoreDspc::CoreMslc) == 28);
