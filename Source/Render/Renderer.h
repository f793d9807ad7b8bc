#pragma once

#include "CorePrcs.h"
#include "Player.h"

// The engine without a host: a processor that plays sound files.
class Renderer : public Player {
public:
    // Throws a text when the processor doesn't start.
    Renderer(const CoreAnsx& setupFolder, int rate, const CoreAnsx& setupName = "0");

    std::vector<CoreAnsx> programs();    // returns the names of all programs from slot 1 on
    // Loads a program by its own name or by the name of its file, in any letter case. Throws a text that says
    // why the program can't be loaded.
    void choose(const CoreAnsx& name);

    CorePrcs& engine() { return processor; }
    long latency() override { return processor.getbl(Property::latency); }

private:
    int next(int slot);    // returns the next slot with a program; 0 after the last
    CoreAnsx nameOf(int slot);
    int find(const CoreAnsx& name);
    void process(const Block& input, short channels, const Block& output) override;

    const CoreSptr<CoreVcsy> syncSlots;
    CorePrcs processor;
};
