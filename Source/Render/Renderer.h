#pragma once

#include "CorePrcs.h"
#include "Player.h"

// Where a setup is: in a folder, or in the bundle of an installed plug-in
struct SetupPlace {
    explicit SetupPlace(const CoreAnsx& path);

    CoreAnsx folder;          // ends with "/"
    CoreAnsx name = "0";      // name of the setup's file; "0" for the engine's usual one
    bool isBundle = false;    // whether the path is that of a bundle, which can also play as a plug-in
};

// The engine without a host: a processor that plays sound files.
class Renderer : public Player {
public:
    // Throws a text when the processor doesn't start.
    Renderer(const SetupPlace& place, int rate);
    Renderer(const CoreAnsx& path, int rate) : Renderer(SetupPlace(path), rate) {}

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
    CoreAnsx faultOfFile(const CoreAnsx& name);
    void process(const Block& input, short channels, const Block& output) override;

    const CoreSptr<CoreVcsy> syncSlots;
    CorePrcs processor;
};
