#pragma once

#include "CoreSmph.h"

#include <cstdint>
#include <deque>

// A queue of messages about users' actions on the panel. The editor and the host add messages on their
// threads, and PanelDisplay::updte reads them.
class CoreDspc {
public:
    struct CoreMslc {
        enum Kind : int16_t { click, key, bypass, wheel, state, notice };

        int16_t kind = click;
        int16_t reserved = 0;
        int32_t index = -1;    // parameter that the host has changed; -1: the message isn't from the host
        // Depends on `kind`:
        //
        //     click     column
        //     key       character
        //     bypass    1 if a button sent it
        //     wheel     distance
        //     state     number of a program button, from 1; -1: the next program
        //     notice    extra button, 0 or 1
        int32_t value = 0;
        int32_t value2 = -1;    // click: row; state: second program button to select, or -1
        int32_t value3 = 0;     // click: x in pixels; state, if `value` is -1: the pressed program button
        union {
            int32_t y = 0;             // click: y in pixels
            struct {                   // fields of a state message
                int16_t stateFile;     // for example, 3 saves state file 3, and -3 loads it
                uint8_t loadmemory;    // 1: the loaded program also sets the controls; 0: it doesn't
                uint8_t latched;       // 1: a button sends this message twice; the first is ignored
            };
        };
        uint8_t loadgain = 0;    // 1: loading keeps the input and output gains; ignored if `value` is -1
        // 1: the display skips this message if a newer state message is waiting. If `index` isn't -1, the
        // newer message must have the same `index`.
        uint8_t coalesce = 0;
        int16_t reservedToo = 0;
    };

    void addms(const CoreMslc& message);    // adds a message; if 10,000 are waiting, removes the oldest

    // Removes the oldest message of a kind, and returns it in `message`. With `all`, removes all messages of
    // that kind, and returns the newest. If `index` is 0 or more, only removes messages with that index.
    // Returns false if there was none.
    bool getms(int16_t kind, CoreMslc& message, bool all, int32_t index);
    void clrms(int16_t kind, int count);    // removes the `count` newest messages of a kind; below 1: all

private:
    static constexpr size_t longest = 10'000;    // most messages that can wait

    CoreSmph lock;
    std::deque<CoreMslc> messages;    // oldest first
};
static_assert(sizeof(CoreDspc::CoreMslc) == 28);
