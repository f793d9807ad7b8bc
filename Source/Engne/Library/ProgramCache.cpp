#include "ProgramCache.h"

#include "CacheForms.h"
#include "CoreButl.h"
#include "CoreXutl.h"

namespace {

CoreAnsx keyOf(const CoreAnsx& programFile)
{
    return programName(programFile).UpperCase().Trim();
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

CoreAnsx ProgramCache::entryFile(const CoreAnsx& programFile) const
{
    return folder + programName(programFile) + extension();
}

std::optional<CoreMelc> ProgramCache::getca(const ProgramEntry& asked, FileFinder& finder) const
{
    const CoreAnsx path = entryFile(asked.file);
    const double entryTime = finder.changedAt(path);
    if (entryTime == 0)
        return {};

    std::optional<CoreMelc> program;
    if (const auto known = entries.find(keyOf(asked.file)); known != entries.end()) {
        program = known->second;
    } else {
        program = parsed(CoreButl::getas(finder.existingPath(path)));
        const double programTime =
            program ? finder.changedAt(program->veltaFile == "" ? program->cachedFile : program->veltaFile)
                    : 0;
        if (programTime == 0 || programTime >= entryTime)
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

void ProgramCache::setca(const CoreMelc& program, FileFinder& finder)
{
    const CoreAnsx entry = written(program);
    finder.replaceFile(entryFile(program.programFile), fileContent(entry));
    if (const auto known = parsed(entry)) {    // so that memory tells what the file would
        const CoreAnsx key = keyOf(program.programFile);
        entries[key] = *known;
        changed = true;
        added(key, *known);
    }
}

void ProgramCache::invca(const CoreMelc& program)
{
    const CoreAnsx path = entryFile(program.programFile);
    if (isFile(path))
        CoreXutl::delfl(path);
    changed |= entries.erase(keyOf(program.programFile)) > 0;
}

void ProgramCache::load2()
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
            const CoreMelc program = XmlCache::programOf(element);
            const CoreAnsx key = keyOf(program.programFile);
            if (entries.try_emplace(key, program).second)
                added(key, program);
        }
}
