#include "SlotFiles.h"

#include "Files.h"
#include "ProgramEntry.h"

#include <algorithm>

SlotFiles::SlotFiles(ProgramSources& sources, const ProcessorSetup& setup, CoreSptr<CoreFsys> packedData,
                     int slot)
    : sources(sources), library(*sources.library), opened(*sources.programFiles), setup(setup),
      packedData(std::move(packedData)), slot(slot), unread(library.getel(slot).pending())
{
    library.getvl(slot, !library.iscnt(slot));    // makes the library read the program
    const CoreAnsx subPath = library.getvs(slot);
    if (this->packedData && subPath != "0" && archiveOf(subPath) == "")
        ownFolder = subPath;
}

bool SlotFiles::open(int rate)
{
    bool dependsOnRate;
    programFile = library.getfp(dependsOnRate, slot, false);
    dataFolders = {packedData ? packedData->getdt() : setup.dataPath};
    if (!packedData)
        std::ranges::copy(sources.moreDataPaths.all__(), std::back_inserter(dataFolders));
    opened.init_();
    const bool isOpen = library.iscnt(slot) || openProgram(dependsOnRate ? rate : 0);
    if (!isOpen && !library.getel(slot).document)
        return false;
    opened.setdt(dataFolders);
    // Only packed programs have their responses in an archive.
    return !library.getwp(slot) || openVectors();
}

CoreAnsx SlotFiles::document() const
{
    CoreAnsx text = library.getvl(slot, false);
    if (text == "0" || library.isEdited(slot))    // an edited program has its patches already
        return text;
    if (sources.patches)
        sources.patches->patch(text, programFile);
    const CoreAnsx patch = library.getpc(slot);
    return patch == "0" ? text : CorePtcx::ptchr(text, patch);
}

// A program can have a separate file for each sample rate. If there is none for `rate`, uses the file that
// the slot names.
bool SlotFiles::openProgram(int rate)
{
    if (!packedData) {
        const auto takeFolder = [this](auto has) {
            const auto found = std::ranges::find_if(
                dataFolders, [&](const CoreAnsx& folder) { return has(folder + programFile); });
            if (found == dataFolders.end())
                return false;
            std::rotate(dataFolders.begin(), found, found + 1);
            return true;
        };
        if (!takeFolder(isFile)) {
            const CoreAnsx before = library.getcc(slot);
            takeFolder([&](const CoreAnsx& file) { return sameName(file, before); });
            return false;
        }
    }
    if (!library.getwp(slot))
        return true;

    CoreLog_::debug("file-system manager loads (program)", 1, 5);
    const auto loadPreferred = [this](const CoreAnsx& file) {
        const bool ownFirst = setup.vectorSubPathPriority && ownFolder != "";
        return (ownFirst && load(ownFolder + withoutFolders(file))) || load(file);
    };
    if (rate > 0) {
        CoreAnsx name;
        const CoreAnsx file = library.getap(slot, name, rate);
        if (loadPreferred(file)) {
            programFile = file;
            library.setap(slot, name);
            if (unread)
                library.fix_l(slot, true);
            return true;
        }
    }
    return loadPreferred(programFile);
}

bool SlotFiles::openVectors()
{
    CoreLog_::debug("file-system manager loads (vector)", 1, 5);
    const CoreAnsx name = library.getfv(slot, true);
    const auto loadAnywhere = [this](const CoreAnsx& file) {
        return packedData ? load(file) : std::ranges::any_of(dataFolders, [&](const CoreAnsx& folder) {
            return opened.loada(folder + file);
        });
    };
    const bool found =
        ownFolder != ""
            ? load(ownFolder + name)
            : loadAnywhere(library.getfv(slot, false)) ||
                  loadAnywhere(pathBelow(setup.programSubPath, name).value_or(""));    // next to the programs
    return found || (library.iscnt(slot) && loadFromCollection(name));
}

bool SlotFiles::load(const CoreAnsx& file)
{
    return packedData ? opened.loada(file, packedData) : opened.loada(folder() + file);
}

// Loads the responses from an archive of several programs: from its folder for the program, or from its root.
bool SlotFiles::loadFromCollection(const CoreAnsx& file)
{
    const auto collection = std::make_shared<CoreFsys>(opened.getpl());
    const CoreAnsx name = withoutFolders(file);
    return collection->loada(library.getvt(slot)) &&
           (opened.loada(folderInArchive(library.getvs(slot)) + name, collection) ||
            opened.loada(name, collection));
}
