#pragma once

#include "ProgramFolder.h"

// A program without responses. It has an A block in their place: a plain gain for each channel.
struct LoadedUnits : ProgramFolder {
    explicit LoadedUnits(const CoreAnsx& sections, const CoreProg::Setup& setup = {},
                         CoreSptr<CoreVcsy> syncSlots = nullptr)
        : ProgramFolder(setup, nullptr, std::move(syncSlots))
    {
        if (!load("<A1><MUTE>0.0</MUTE></A1>" + sections, {.forcedRate = true}))
            throw CoreAnsx("The program doesn't load");
    }

    double source(const CoreAnsx& key) const { return program.units.sources->getsc(key)->getvl(); }
};
