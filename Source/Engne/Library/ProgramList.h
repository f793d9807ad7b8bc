#pragma once

#include "CoreXml_.h"
#include "ProgramEntry.h"

#include <vector>

// An XML document that lists the programs of a library: a `SETUP` element with a `PROGRAM` for each program.
class ProgramList {
public:
    struct Program {
        ProgramEntry entry;
        int sequence = 0;     // order in the list; injct and renumber use it as the slot number
        bool load = false;    // whether the program is loaded at the start
    };

    ProgramList() { document.bldrt("SETUP"); }
    void add(int sequence, const ProgramEntry& program);
    const CoreXml_& xml() const { return document; }

    // Returns the `PROGRAM`s of an element such as `SETUP`, in the order of `sequence`.
    static std::vector<Program> programsOf(const CoreNode& listElement);

private:
    CoreXml_ document;
};
