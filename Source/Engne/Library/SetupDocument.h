#pragma once

#include "CoreXml_.h"
#include "ProgramEntry.h"

#include <vector>

// A library setup: a `SETUP` element with a `PROGRAM` for each program.
class SetupDocument {
public:
    struct Program {
        ProgramEntry entry;
        int sequence = 0;     // its place, or the number of its slot
        bool load = false;    // is to be loaded at the start
    };

    SetupDocument() { document.bldrt("SETUP"); }
    void add(int sequence, const ProgramEntry& program);
    const CoreXml_& xml() const { return document; }

    static std::vector<Program> programsOf(const CoreNode& setupElement);    // in the order of their numbers

private:
    CoreXml_ document;
};
