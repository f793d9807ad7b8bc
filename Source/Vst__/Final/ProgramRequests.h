#pragma once

#include "Properties.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <optional>
#include <vector>

// Programs that were asked for, until they are there. They are counted, and come one after the other. The
// first is the one that the engine starts with. A state that is restored counts, too: whoever restores it
// serves that himself, and what was asked for later waits for it.
//
// Anybody may ask, on the audio thread, too. Those who serve the requests take turns.
class ProgramRequests {
public:
    static constexpr int midiChannels = 16;
    // Who asks, if it is no MIDI channel
    static constexpr int client = 16, hostMenu = 17, otherRate = 18, state = 19;
    struct Request {
        int from;
        int program;
        uint32_t number;

        bool isForProgram() const { return from < hostMenu; }
        short midiChannel() const { return from < midiChannels ? static_cast<short>(from) : notFromMidi; }
    };

    void operator=(const ProgramRequests& others);

    // Takes the place of what the same one has asked for, unless that has begun.
    struct Asked {
        uint32_t number;
        uint32_t replaced;    // 0: nothing
    };
    Asked ask(int from, int program = 0);
    uint32_t replacedBy(int from, int program) const;    // if it is asked for now
    uint32_t beginState();                               // instead of all programs that haven't begun
    void endState(uint32_t number);

    uint32_t last() const { return asked; }
    uint32_t lastOther() const { return askedOther; }    // but for the one that plays, for another rate
    uint32_t present() const { return ended; }           // up to this one they have come, or never will
    bool awaited() const { return ended != asked || oldest(); }

    void drop(uint32_t before);              // programs that haven't begun: something newer replaces them
    void end();                              // what was taken has come
    std::optional<Request> take();           // the oldest, which begins to load
    // Its engine has gone, and the next one is to load it. False: the same one has asked for another.
    bool putBack(const Request& taken);
    std::vector<Request> waiting() const;    // those that haven't begun, in their order

private:
    struct Wanted {
        int32_t program = 0;
        uint32_t number = 0;    // 0: nothing
    };
    bool comesAlready(const Wanted& last, int from, int program) const;    // with all that is meant for it
    std::optional<Request> oldest() const;

    std::array<std::atomic<Wanted>, state + 1> wanted;
    std::atomic<uint32_t> numbers = 1, asked = 1, askedOther = 1, ended = 0;
    static_assert(std::atomic<Wanted>::is_always_lock_free);
};
