/*
 * Sets up what a test needs to load a program: a temporary folder, a memory pool, an XML document
 * and the program itself. A test writes responses with `wave` or `text`, then calls `load`, which
 * parses the sections into `document` and hands them to `program`. `save` writes the state back
 * into that document, and `reload` loads it from there.
 */
#pragma once

#include "CoreProg.h"
#include "CoreWavs.h"
#include "CoreXml_.h"
#include "Files.h"
#include "TemporaryFolder.h"

// A folder of responses, and a processor's program that is loaded from it.
struct ProgramFolder {
    using Samples = std::vector<double>;

    explicit ProgramFolder(CoreProg::Setup setup = {}, CoreSptr<CorePlel> elements = nullptr,
                           CoreSptr<CoreVcsy> syncSlots = nullptr)
        : program({.pool = pool,
                   .files = std::make_shared<CoreFsys>(pool, folder / ""),
                   .blink = std::make_shared<CoreBlnk>(),
                   .elements = std::move(elements),
                   .syncSlots = std::move(syncSlots),
                   .messages = std::make_shared<CorePmsg>(50, 80)},
                  withLimits(std::move(setup)))
    {
    }

    void wave(const std::string& name, const Samples& left, const Samples& right = {}, int rate = 44100)
    {
        // Without right samples the file is mono. Otherwise `right` has to be at least as long as
        // `left`, which sets the frame count.
        const long frames = static_cast<long>(left.size());
        CoreWvfw::exprt(folder / name, right.empty() ? 1 : 2, rate, frames, left.data(), right.data(), true);
    }
    void text(const std::string& name, const std::string& text) { replaceFile(folder / name, text); }

    bool load(const CoreAnsx& sections, const CoreProg::Loading& how = {})
    {
        return program.load_(document.getfc(CoreAnsx("<PROGRAM>") + sections + "</PROGRAM>"), how);
    }

    // Goes through the text of the document, so that only what `save` has written there comes
    // back.
    bool reload() { return program.load_(document.getfc(document.settc()), {}); }

    // Writes all that can change into the document, and returns the document's `PROGRAM` element.
    CoreNode& save()
    {
        const long period = program.settings.programRate;
        program.write(*document.getrt(), period > 0, period);
        return *document.getrt()->getcd("PROGRAM");
    }

    const CoreVctr::Response& response(int section, int index = 0)
    {
        return program.sections[section].leaves[0]->getel()[index].response;
    }

    // The program is built from the folder and the pool, so both have to be declared before it.
    TemporaryFolder folder;
    CoreSptr<CorePool> pool = std::make_shared<CorePool>();
    CoreXml_ document;
    CoreProg program;

private:
    static CoreProg::Setup withLimits(CoreProg::Setup setup)
    {
        // These replace whatever limits the caller passes. A test that needs others changes
        // `program.setup` before it loads.
        setup.stageLimits[0] = 50'000;
        setup.stageLimits[1] = 200'000;
        setup.rateConversionLimit = 9'000'000;
        setup.smallestBlock = 64;
        setup.largestBlock = 512;
        return setup;
    }
};

// A response that is silent but for one sample.
inline ProgramFolder::Samples click(int length, int place, double height = 1)
{
    ProgramFolder::Samples samples(length);
    samples[place] = height;
    return samples;
}
