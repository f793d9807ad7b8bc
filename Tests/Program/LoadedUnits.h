#pragma once

#include "CoreXml_.h"
#include "ProgramSections.h"

// A program whose units are set up as the text in a `PROGRAM` element says, without its responses.
struct LoadedUnits {
    explicit LoadedUnits(const CoreAnsx& sections, const CoreProg::Setup& setup = {},
                         CoreSptr<CoreVcsy> syncSlots = nullptr)
        : program({.pool = std::make_shared<CorePool>(),
                   .blink = std::make_shared<CoreBlnk>(),
                   .syncSlots = std::move(syncSlots)},
                  setup)
    {
        load(CoreAnsx("<PROGRAM>") + sections + "</PROGRAM>");
    }

    void load(const CoreAnsx& text)
    {
        program.uload();
        program.units.sources->zero_();
        const CoreNode& element = *document.getfc(text)->getcd("PROGRAM");
        readHeader(program, element);
        readSettings(program, element, true);
        readClippers(program, element);
        readBlenders(program, element);
        readDelayer(program, element);
        readLfos(program, element);
        readRawFunctions(program, element);
        readFunctions(program, element);
        readFollowers(program, element);
        readDynamics(program, element);
        readEnvelopes(program, element);
        readAuxiliaries(program, element);
        readConnections(program, element);
        readDisplay(program, element);
    }

    CoreNode& save()    // answers the `PROGRAM` element
    {
        CoreNode& root = *document.getrt();
        program.chggl(root);
        program.chglf(root);
        program.chgpr(root, program.settings.programRate > 0, program.settings.programRate);
        program.chgfn(root);
        program.chgef(root);
        program.chgen(root);
        program.chgdy(root);
        program.chgpt(root);
        return *root.getcd("PROGRAM");
    }

    double source(const CoreAnsx& key) const { return program.units.sources->getsc(key)->getvl(); }

    CoreProg program;
    CoreXml_ document;
};
