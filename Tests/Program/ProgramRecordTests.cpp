/*
 * Checks the program object without loading a document: its state after construction, the two
 * kinds of control nine and ten, and what `uload` clears. Sections and raw values are put in by
 * hand through `leaf`, so the tests need no files. `uload` has to cut the links that clippers and
 * raw functions hold to the trees it removes.
 */
#include "CoreProg.h"

#include <gtest/gtest.h>

namespace {

CoreProg::Services services()
{
    return {.pool = std::make_shared<CorePool>(), .blink = std::make_shared<CoreBlnk>()};
}

double valueOf(const CoreProg& program, const CoreAnsx& source)
{
    return program.units.sources->getsc(source)->getvl();
}

// Builds a tree with one element. The file is only named, not read, and `more` passes on what the
// constructor of `Tree` takes beyond the common arguments.
template <class Tree>
std::unique_ptr<Tree> leaf(const CoreProg& program, const auto&... more)
{
    std::vector<CoreVctr::Element> elements(1);
    elements[0].file = "a.wav";
    elements[0].weight = -6;
    return std::make_unique<Tree>(CoreVctr::Services{program.services.pool, program.units.sources, nullptr},
                                  CoreVctr::Settings(), std::move(elements), more...);
}

}

TEST(ProgramRecord, holdsEveryUnitBeforeTheFirstLoad)
{
    const CoreProg program(services(), {});
    EXPECT_EQ(program.sections.size(), 11u);    // ten, and one for the second part of a hybrid section
    EXPECT_EQ(program.rate, 44100);
    EXPECT_EQ(program.header.vectorFile, "0");
    EXPECT_EQ(program.header.routing, "NULL");
    EXPECT_EQ(valueOf(program, "ON"), 1);
    for (const char* key : {"OFF", "IN_L", "IN_R", "OUTL", "OUTR"})
        EXPECT_EQ(valueOf(program, key), -1) << key;
}

TEST(ProgramRecord, controlsNineAndTenAreGainsOrHeldMixControls)
{
    // `tenthMix` turns the control with index 9 into a mix control, while index 8 stays a gain.
    CoreProg program(services(), {.tenthMix = true});
    const auto& [gain, mix] = std::tie(program.units.controls[8], program.units.controls[9]);
    EXPECT_EQ(gain.getlb(), "Gain in");
    EXPECT_EQ(gain.getun(), "dB");
    EXPECT_EQ(gain.getvl(true, true), 1);
    EXPECT_EQ(mix.getlb(), "Mix 10");
    EXPECT_EQ(mix.getvl(true, true), 0.5);
    EXPECT_EQ(mix.getvl(true, false), 0.5);

    program.units.controls[9].setiv(0.25, true, true, false);
    program.units.controls[10].setiv(0.75, true, true, false);    // the eleventh control has no source
    EXPECT_EQ(valueOf(program, "MIX10"), 0.25);
    // The value of the eleventh control must not spill over into a neighbouring source.
    EXPECT_EQ(valueOf(program, "OFF"), -1);
}

TEST(ProgramRecord, unloadingRemovesSectionsAndRawValues)
{
    CoreProg program(services(), {});
    program.header.name = "Name";
    program.header.vendor = "Vendor";
    program.header.vectorFile = "a.wav";
    program.loaded = true;
    // A number that `uload` has to overwrite: it becomes 11, or -1 if resources are frozen.
    program.lastActive.functions = 20;
    program.sections[2] = {.present = true, .root = leaf<CoreVctr>(program)};
    CoreProg::RAWLOC& raw = program.raws[1];
    raw.root = leaf<CoreRvct>(program, std::nullopt);
    raw.root->setre(0, 3, std::vector{0.2, 0.7});
    // After this the first of the two values, 0.2, is the current response. The -6 decibels are
    // the weight that `leaf` gives its element.
    raw.root->chncp(3);
    EXPECT_EQ(raw.levels(), 1);
    EXPECT_EQ(raw.decibels(0), -6);
    EXPECT_EQ(raw.response(0), 0.2);
    CoreRfun& reader = program.units.rawFunctions[0];
    // RAW2 is `raws[1]`, as the names count from 1. The reader now points to values that the tree
    // owns, so unloading has to make it inactive before they go.
    reader.setvl("", "", "RAW2", "RAW2", "", 44100, false);
    reader.setvl(0, raw.root->values());
    reader.setvl(1, raw.root->values());
    reader.chckv();
    EXPECT_TRUE(reader.isact());

    program.uload();
    EXPECT_FALSE(program.loaded);
    EXPECT_FALSE(program.sections[2].present || program.sections[2].root);
    EXPECT_FALSE(reader.isact());
    EXPECT_EQ(raw.levels(), 0);    // a clipper that still reads the levels finds none
    // The name outlives the unloading, while the other header fields return to their defaults.
    EXPECT_EQ(program.header.name, "Name");
    EXPECT_EQ(program.header.vendor, "");
    EXPECT_EQ(program.header.vectorFile, "0");
    EXPECT_EQ(program.lastActive.functions, 11);

    program.setup.freezeResources = true;
    program.uload();
    EXPECT_EQ(program.lastActive.functions, -1);
}
