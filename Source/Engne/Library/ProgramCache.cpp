#include "ProgramCache.h"

#include "CacheForms.h"
#include "CoreButl.h"
#include "CoreXutl.h"
#include "ProgramPlace.h"

namespace {

std::string keyOf(const CoreAnsx& file, const CoreAnsx& item)
{
    return fileKey(file + "|" + item);
}

std::string keyOf(const CoreMelc& program)
{
    return program.veltaFile == "" ? keyOf(program.cachedFile, "")
                                   : keyOf(program.veltaFile, program.cachedFile);
}

}

CoreAnsx cacheName(const CoreMelc& program)
{
    return programName(program.programFile).UpperCase().Trim();
}

std::unique_ptr<ProgramCache> ProgramCache::make(const LibrarySetup& setup)
{
    const CoreAnsx folder = setup.dataPath + setup.cacheSubPath;
    if (!CoreXutl::ispvl(folder))
        CoreXutl::crdir(folder);
    if (setup.cacheRows)
        return std::make_unique<RowCache>(setup);
    return std::make_unique<XmlCache>(setup);
}

CoreAnsx ProgramCache::entryFile(const CoreAnsx& programFile) const
{
    return folder + programName(programFile) + extension();
}

// There are two index files, as libraries with whole and with shortened categories can share a cache folder.
CoreAnsx ProgramCache::indexFile() const
{
    return folder + (setup.wholeCategories ? "~index-whole" : "~index");
}

ProgramCache::Entries& ProgramCache::entries()
{
    if (!known) {
        known.emplace();
        for (CoreMelc& program : readCacheIndex(indexFile())) {
            const std::string key = keyOf(program);
            known->insert_or_assign(key, std::move(program));
        }
    }
    return *known;
}

std::optional<CoreMelc> ProgramCache::find(const ProgramEntry& asked, FileFinder& finder)
{
    const CoreAnsx programFile = fullFileName(setup, asked.file, false, finder);
    const ProgramPlace place = placeOf(setup, programFile, asked.vectorSubPath, finder);
    const auto found = entries().find(keyOf(place.file, place.item));
    if (found == entries().end() || finder.listed(entryFile(programFile)) == "" ||
        finder.stampOf(place.file) != found->second.source)
        return {};

    std::optional<CoreMelc> program = found->second;
    program->valid = true;
    program->programFile = programFile;
    program->cachedFile = place.item == "" ? place.file : place.item;
    program->vectorSubPath = asked.vectorSubPath;
    program->patch = asked.patch;
    program->vendor = "";    // not from the cache: stays empty until the program file is read
    return program;
}

void ProgramCache::keep(const CoreMelc& program, FileFinder& finder)
{
    if (!program.source)
        return;
    CoreMelc& entry = entries()[keyOf(program)];
    const CoreAnsx file = entryFile(program.programFile);
    if (entry.source == program.source && finder.listed(file) != "")
        return;
    entry = program;
    entry.document.reset();
    entry.vectorFile = entry.alternativeFile = "0";
    finder.replaceFile(file, fileContent(written(entry)));
    added(entry);
    changed = true;
}

void ProgramCache::forget(const CoreMelc& program, FileFinder& finder)
{
    if (program.programFile != "")
        CoreXutl::delfl(finder.existingPath(entryFile(program.programFile)));
    changed |= entries().erase(keyOf(program)) > 0;
}

std::map<CoreAnsx, const CoreMelc*> ProgramCache::byName()
{
    std::map<CoreAnsx, const CoreMelc*> programs;
    for (const auto& [key, program] : entries())
        programs[cacheName(program)] = &program;
    return programs;
}

void ProgramCache::save()
{
    if (changed) {
        std::vector<const CoreMelc*> programs;
        for (const auto& [key, program] : entries())
            programs.push_back(&program);
        changed = !writeCacheIndex(indexFile(), programs);
    }
    saveSecondLevel();
}
