#pragma once

#include "Sound.h"

#include <array>

// Plays whole sounds through some engine.
class Player {
public:
    virtual ~Player() = default;

    // All of it and what it leaves, without the engine's latency. An echo may come late, and some never end.
    Sound play(const Sound& input, long secondsAfter = 20);
    virtual long latency() = 0;
    double load() const { return secondsWorked / secondsPlayed; }    // of one core, while it played

protected:
    static constexpr long blockFrames = 512;
    using Block = std::array<double*, 2>;

    virtual void process(const Block& input, short channels, const Block& output) = 0;
    void startMeasuring() { secondsWorked = secondsPlayed = 0; }

private:
    void processAt(long begin, const Sound& input, Sound& output);

    double secondsWorked = 0, secondsPlayed = 0;
};
