#pragma once

#include "CorePrcs.h"
#include "Sound.h"

// The engine without a host: a processor that plays sound files.
class Renderer {
public:
    Renderer(const CoreAnsx& setupFolder, int rate);    // throws a text when the processor doesn't start

    std::vector<CoreAnsx> programs();     // the names of all but the first, which does nothing
    void choose(const CoreAnsx& name);    // regardless of case; throws a text that says why it can't
    Sound play(const Sound& input);       // all of it and what it leaves, without the processor's latency

    CorePrcs& engine() { return processor; }
    long latency() { return processor.getbl(49); }
    double load() const { return secondsWorked / secondsPlayed; }    // of one core, while it played

private:
    int next(int slot);    // the next one that holds a program; 0 after the last
    CoreAnsx nameOf(int slot);
    void process(const Sound& input, long begin, Sound& output);

    CorePrcs processor;
    double secondsWorked = 0, secondsPlayed = 0;
};
