#pragma once

#include "Sound.h"

#include <array>

// Plays whole sounds through an engine.
class Player {
public:
    virtual ~Player() = default;

    // Returns the engine's output for a whole sound, without the engine's latency. Includes the tail up to
    // its last audible block, but at most about `secondsAfter` seconds, as some echoes never end.
    Sound play(const Sound& input, long secondsAfter = 20);
    virtual long latency() = 0;                                      // returns samples
    double load() const { return secondsWorked / secondsPlayed; }    // returns the CPU load; 1 is a full core

protected:
    static constexpr long blockFrames = 512;
    using Block = std::array<double*, 2>;

    virtual void process(const Block& input, short channels, const Block& output) = 0;
    void startMeasuring() { secondsWorked = secondsPlayed = 0; }

private:
    void processAt(long begin, const Sound& input, Sound& output);

    double secondsWorked = 0, secondsPlayed = 0;
};
