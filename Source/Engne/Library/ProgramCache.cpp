#include "ProgramCache.h"

#include "CacheForms.h"
#include "CoreButl.h"
#include "CoreXutl.h"

namespace {

CoreAnsx keyOf(const CoreAnsx& programName)
{
    return programName.UpperCase().Trim();
}

// Programs of one name in several folders or archives share an entry.
bool isFor(const ProgramEntry& asked, const CoreMelc& known)
{
    const bool anyExtension = programExtension(asked.file) == "";
    const CoreAnsx file = anyExtension ? withoutProgramExtension(known.programFile) : known.programFile;
    return sameName(asked.file, file) &&
           (known.veltaFile == "" ||
            sameName(CoreButl::getfn(known.veltaFile, false), archiveOf(asked.vectorSubPath)));
}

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

CoreAnsx ProgramCache::entryFile(const CoreAnsx& programName) const
{
    return folder + programName + extension();
}

std::optional<CoreMelc> ProgramCache::find(const ProgramEntry& asked, FileFinder& finder) const
{
    const CoreAnsx name = programName(asked.file);
    if (!finder.lists(folder, name + extension()))
        return {};

    std::optional<CoreMelc> program;
    if (const auto known = entries.find(keyOf(name)); known != entries.end()) {
        program = known->second;
    } else {
        const CoreAnsx path = entryFile(name);
        program = parsed(CoreButl::getas(finder.existingPath(path)));
        const double programTime =
            program ? finder.changedAt(program->veltaFile == "" ? program->cachedFile : program->veltaFile)
                    : 0;
        if (programTime == 0 || programTime >= finder.changedAt(path))
            return {};
    }
    if (!isFor(asked, *program))
        return {};

    program->valid = true;
    program->vectorSubPath = asked.vectorSubPath;
    program->patch = asked.patch;
    program->vendor = "";    // known once the program itself is read
    if (!setup.wholeCategories)
        for (CoreAnsx& category : program->categories)
            category = setup.category(category);
    return program;
}

void ProgramCache::keep(const CoreMelc& program, FileFinder& finder)
{
    const CoreAnsx name = programName(program.programFile);
    const CoreAnsx entry = written(program);
    finder.replaceFile(entryFile(name), fileContent(entry));
    if (const auto known = parsed(entry)) {    // so that memory tells what the file would
        const CoreAnsx key = keyOf(name);
        entries[key] = *known;
        changed = true;
        added(key, *known);
    }
}

void ProgramCache::forget(const CoreMelc& program, FileFinder& finder)
{
    const CoreAnsx name = programName(program.programFile);
    const CoreAnsx path = entryFile(name);
    if (finder.changedAt(path) > 0)
        CoreXutl::delfl(finder.existingPath(path));
    changed |= entries.erase(keyOf(name)) > 0;
}

void ProgramCache::readSecondLevel()
{
    secondLevelRead = true;
    CoreXml_ document;
    try {
        document.getff(folder + XmlCache::secondLevelFile);
    } catch (const CoreAnsx&) {
        return;    // the entry files still know everything
    }
    const CoreNode* all = document.getrt() ? document.getrt()->getcd("CACHE2NDLEVEL") : nullptr;
    if (!all)
        return;
    for (const CoreNode& element : all->getcn())
        if (element.gettx() == "CACHE" && element.exslc("ORIGINALFILENAME")) {
            CoreMelc program = XmlCache::programOf(element);
            const auto [entry, isNew] =
                entries.try_emplace(keyOf(programName(program.programFile)), std::move(program));
            if (isNew)
                added(entry->first, entry->second);
        }
}
