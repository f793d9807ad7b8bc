#pragma once

#include "CoreSmph.h"

#include <array>
#include <atomic>
#include <optional>
#include <vector>

// Binds the first eight controls of a processor to MIDI controllers or notes. Any thread may call it. The
// audio thread never waits for it: what comes while another thread is here takes effect one call later.
class CoreMidi {
public:
    struct Message {
        int channel = 0;
        int type = 176;    // the status without its channel: 176 for a controller, 144 for a note
        int number = 0;
        int value = 0;    // to 127
    };
    struct MIDISLIDERINFO {
        bool learning = false;    // it takes the next message, whatever that is
        int type = 176;
        int number = 127;
        int channel = 16;    // of the last message, from 1 on
        int value = 0;
    };
    static constexpr int sliders = 8;
    using MIDISLIDERCALLBACKINFO =
        std::array<std::optional<float>, sliders>;    // those that moved, from 0 to 1

    CoreMidi();

    MIDISLIDERCALLBACKINFO mdctr(int delayFrames, const Message& message);
    MIDISLIDERCALLBACKINFO updte(int frames);    // what is due by now; below 0 everything

    MIDISLIDERINFO getms(int slider) const;            // the defaults for one that isn't there
    void setms(int slider, int type, int number);      // binds it; number -1 switches its learning on or off
    int getel() const;                                 // messages that wait
    bool actvt() { return active.exchange(false); }    // since the last call

private:
    struct Waiting {
        int frames;
        Message message;
    };
    void apply(const Message& message, MIDISLIDERCALLBACKINFO& moved);

    mutable CoreSmph lock;
    std::array<MIDISLIDERINFO, sliders> bindings;
    std::vector<Waiting> waiting;    // has room from the start
    int missedFrames = 0;            // while the lock was busy
    std::atomic<bool> active = false;
};
