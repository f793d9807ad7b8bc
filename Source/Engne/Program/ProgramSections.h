#pragma once

#include "CoreProg.h"
#include "SectionKeys.h"

#include <algorithm>

// Readers for the sections of a program file, in the order in which a load calls them. Each reader takes the
// `PROGRAM` element, and also configures units that the file doesn't mention. Users can change some of these
// settings; the comments say which operations of CoreProg save them.
void readHeader(CoreProg& program, const CoreNode& element);    // CoreProg::chggl and chgmd save changes
// CoreProg::chggl, chgpr and chgmx save changes.
void readSettings(CoreProg& program, const CoreNode& element, bool mayForceRate);
void readClippers(CoreProg& program, const CoreNode& element);
void readBlenders(CoreProg& program, const CoreNode& element);
void readDelayer(CoreProg& program, const CoreNode& element);
void readLfos(CoreProg& program, const CoreNode& element);    // CoreProg::chglf saves changes
void readRawFunctions(CoreProg& program, const CoreNode& element);
void readFunctions(CoreProg& program, const CoreNode& element);    // CoreProg::chgfn saves changes
void readFollowers(CoreProg& program, const CoreNode& element);    // CoreProg::chgef saves changes
void readDynamics(CoreProg& program, const CoreNode& element);     // CoreProg::chgdy saves changes
void readEnvelopes(CoreProg& program, const CoreNode& element);    // CoreProg::chgen saves changes
void readAuxiliaries(CoreProg& program, const CoreNode& element);
void readConnections(CoreProg& program, const CoreNode& element);
void readDisplay(CoreProg& program, const CoreNode& element);      // CoreProg::chgpt saves changes
void readResponses(CoreProg& program, const CoreNode& element);    // for the H sections; chggl saves changes
void readABlock(CoreProg& program, const CoreNode& element);
void readRaws(CoreProg& program, const CoreNode& element);

// Keys that many units have: two inputs, and the function that combines them. `functions` is the table of all
// functions that the unit can have.
struct JoinedInputs {
    CoreAnsx a, b, functionKey;
    template <class Table>
    void list(SectionKeys& keys, const Table& functions)
    {
        keys.source("A", a);
        keys.source("B", b);
        keys.function("FUN", functionKey, functions);
    }
    // Tells the maker of the program which of the inputs are numbers that CoreGfun::xtfun wraps.
    void checkBounds(const SectionKeys& keys) const;
};

// One group of the table DataGfun: its waveforms (0), or its functions of two inputs (1).
struct GeneratorTable {
    int group;
    const CoreGfun* getgf(const CoreAnsx& key) const { return DataGfun().getgf(group, key); }
    void getgs(std::vector<CoreAnsx>& labels, std::vector<CoreAnsx>& keys) const
    {
        DataGfun().getgi(group, labels, keys);
    }
};
inline constexpr GeneratorTable waveforms{0}, functionsOfTwo{1};

// Logs the keys of an element. With `deeply`, also logs the keys of its children.
void logKeys(const CoreNode& element, int indent, bool deeply);
// Logs the keys of a section, and returns them. If there is no such section, `exists` of the result is false.
SectionKeys openSection(CoreProg& program, const CoreNode& parent, const CoreAnsx& name);

// A family is an array of units of one kind. Their sections are numbered from 1: LFO1, LFO2 and so on.

// Calls `read` with each unit and the keys of its section, which may not exist. Raises `lastActive` to the
// index of the last unit that has a section.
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

// Calls `write` with each unit and the keys of a new section. If the new section isn't empty afterwards, it
// replaces the unit's section in the document.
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
