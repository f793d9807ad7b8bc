#pragma once

#include "CorePrcs.h"
#include "Player.h"

// The engine without a host: a processor that plays sound files.
class Renderer : public Player {
public:
    // Throws a text when the processor doesn't start.
    Renderer(const CoreAnsx& setupFolder, int rate, const CoreAnsx& setupName = "0");

    std::vector<CoreAnsx> programs();    // the names of all but the first, which does nothing
    // By its name or its file's, regardless of case; throws a text that says why it can't.
    void choose(const CoreAnsx& name);

    CorePrcs& engine() { return processor; }
    long latency() override { return processor.getbl(Property::latency); }

private:
    int next(int slot);    // the next one that holds a program; 0 after the last
    CoreAnsx nameOf(int slot);
    int find(const CoreAnsx& name);
    void process(const Block& input, short channels, const Block& output) override;

    CorePrcs processor;
};
