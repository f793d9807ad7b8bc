#pragma once

#include "CoreProg.h"
#include "SectionKeys.h"

#include <algorithm>

// The sections of a program file, in the order in which a load reads them. Each reader takes the `PROGRAM`
// element and configures every unit of its family, also those that the file doesn't mention. What can change
// while the program runs goes back by the operation of CoreProg beside it.

void readHeader(CoreProg& program, const CoreNode& element);                         // chggl
void readSettings(CoreProg& program, const CoreNode& element, bool mayForceRate);    // chggl, chgpr
void readClippers(CoreProg& program, const CoreNode& element);
void readBlenders(CoreProg& program, const CoreNode& element);
void readDelayer(CoreProg& program, const CoreNode& element);
void readLfos(CoreProg& program, const CoreNode& element);    // chglf
void readRawFunctions(CoreProg& program, const CoreNode& element);
void readFunctions(CoreProg& program, const CoreNode& element);    // chgfn
void readFollowers(CoreProg& program, const CoreNode& element);    // chgef
void readDynamics(CoreProg& program, const CoreNode& element);     // chgdy
void readEnvelopes(CoreProg& program, const CoreNode& element);    // chgen
void readAuxiliaries(CoreProg& program, const CoreNode& element);
void readConnections(CoreProg& program, const CoreNode& element);
void readDisplay(CoreProg& program, const CoreNode& element);      // chgpt
void readResponses(CoreProg& program, const CoreNode& element);    // the trees of the H sections; chggl
void readABlock(CoreProg& program, const CoreNode& element);
void readRaws(CoreProg& program, const CoreNode& element);    // the trees of the RAW sections

// What many units have: two inputs and the function that joins them.
struct JoinedInputs {
    CoreAnsx a, b, functionKey;
    void list(SectionKeys& keys)
    {
        keys.source("A", a);
        keys.source("B", b);
        keys.text("FUN", functionKey);
    }
};

// The keys of a section, which may not exist. The log gets what they say.
void logKeys(const CoreNode& element, int indent, bool deeply);
SectionKeys openSection(CoreProg& program, const CoreNode& parent, const CoreAnsx& name);

// A family is an array of units whose sections are numbered from 1.

// Calls `read` with each unit and the keys of its section, which may not exist; runs at least the units that
// the file has.
template <class Units, class Read>
void readFamily(CoreProg& program, const CoreNode& parent, const CoreAnsx& family, Units& units,
                int& lastActive, Read read)
{
    for (int i = 0; i < std::ssize(units); ++i) {
        SectionKeys keys = openSection(program, parent, family + (i + 1));
        if (keys.exists())
            lastActive = std::max(lastActive, i);
        read(units[i], keys);
    }
}

// Calls `write` likewise, and replaces the sections of the program, but for those that stay empty.
template <class Units, class Write>
void writeFamily(CoreNode& document, const CoreAnsx& family, Units& units, int rate, Write write)
{
    for (int number = 1; auto& unit : units) {
        CoreNode section(family + number++);
        auto keys = SectionKeys::into(section, rate);
        write(unit, keys);
        if (!section.leaf_())
            document.prplc({"PROGRAM", section.gettx()}, section, true);
    }
}
