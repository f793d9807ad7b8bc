#include "CorePrcsExport.h"
#include "CoreLutl.h"
#include "Files.h"
#include "ProgramEntry.h"
#include "SlotFiles.h"

namespace {

[[noreturn]] void fail(const CoreAnsx& file)
{
    throw "NOT SAVED " + file;
}

void write(CoreFsys& archive, const CoreAnsx& folder, const CoreAnsx& file, const ProgramExport& how)
{
    CoreLutl::crtpt(CoreButl::getpt(folder + file));
    if (!archive.savea(folder + file, how.crcKind, how.serializer))
        fail(file);
}

void writeAsItem(CoreFsys& archive, const CoreAnsx& file, const ProgramExport& how)
{
    CoreVfle bytes;
    if (!archive.savea(bytes, how.crcKind, how.serializer))
        fail(file);
    bool made;
    how.target->setit(how.target->crtit(made, withoutFolders(file), true), bytes.data(), bytes.size());
}

}

void CorePrcs::Export::svprf(const ProgramExport& how)
{
    const bool withWaves = how.mode == ProgramExport::withWaves;
    if (!withWaves && how.folder == "0" && !how.target) {
        const Detour detour(processor);
        processor.saveProgram(how.xmlAsIs);
        return;
    }

    CoreMmry& library = *processor.sources.library;
    const LoadedProgram& loaded = processor.loaded;
    const int slot = loaded.slot;
    processor.leaveProgram();    // puts the edited program into its slot, which a client may have emptied
    bool hasAlternative;
    const CoreAnsx program = library.getfp(hasAlternative, slot, false);
    const CoreAnsx vectors = library.getfv(slot, false);
    if (program == "0")
        return;
    if (loaded.fallback || vectors == "0")
        fail(program);

    CoreSptr<CoreFsys> waves;
    if (withWaves && !how.target) {
        waves = copyFiles();
        renderWaves(waves, how);
    }
    const CoreAnsx text = exportedText(slot, how);

    const CoreAnsx item = CoreButl::setfx(program, CoreButl::sCextxml);
    const CoreAnsx file = CoreButl::setfx(program, CoreButl::sCextv2p);
    CoreFsys packed(processor.services.pool);
    bool made;
    packed.setit(packed.crtit(made, item, true, how.packProgram), text.c_str(), text.Length());
    if (how.target)
        return writeAsItem(packed, file, how);

    const CoreAnsx folder = folderFor(how);
    if (waves) {
        if (const int before = waves->getit(item); before >= 0)    // replaces the old document in the archive
            waves->setit(before, text.c_str(), text.Length());
        if (how.packWaves)
            waves->coall();
        write(*waves, folder, vectors, how);
    }
    write(packed, folder, file, how);
    openFilesAnew(slot);
}

CoreAnsx CorePrcs::Export::folderFor(const ProgramExport& how)
{
    const CoreAnsx folder = how.folder == "0" ? processor.read(processor.loaded.folder) : how.folder;
    return CoreButl::getpt(folder) == folder ? folder : folder + "/";
}

// Copies the program's files. Those of a packed program come from its archives, and others from the data
// folders.
CoreSptr<CoreFsys> CorePrcs::Export::copyFiles()
{
    std::unique_lock hold(processor.settingsLock);
    const auto files = std::make_shared<CoreFsys>(*processor.sources.programFiles);
    const std::vector<CoreAnsx> names = processor.program->fileNames;
    hold.unlock();

    for (const CoreAnsx& name : names) {
        files->addit(name, files->plainPath(name), true);
        if (!files->exstf(name))
            throw "NOT THERE " + name;
    }
    return files;
}

void CorePrcs::Export::renderWaves(const CoreSptr<CoreFsys>& archive, const ProgramExport& how)
{
    const long frames = CoreButl::tpfup(processor.rate, how.length);
    if (how.refFreq > 0 && how.equalise)
        svfs2(archive, frames, how);
    else if (how.refFreq > 0)
        svfdr(archive, frames >= 2 ? CoreButl::toint(frames) : 100, how.refFreq);
    else if (how.length > 0)
        svfwl(archive, CoreButl::toint(how.length), how.cutRate);
}

// Returns the program's document as text. The name of the archive with the program's files is taken from the
// library.
CoreAnsx CorePrcs::Export::exportedText(int slot, const ProgramExport& how)
{
    CoreMmry& library = *processor.sources.library;
    CoreXml_ document;
    {
        const Pause pause = processor.lockp();
        if (processor.loaded.slot != slot || processor.loaded.fallback)
            throw "NOT SAVED " + library.getpf(slot);    // another program was loaded meanwhile
        if (!how.xmlAsIs)
            processor.edits->document();
        document.setrt(*processor.loaded.document.getrt());
    }
    constexpr const char* key = "VECTORFILENAME";
    document.getrt()->prplc({"PROGRAM", key}, CoreNode(key, library.getfv(slot, true)), true);
    return document.settc();
}

// Opens the program's archives again, as the export may have replaced them.
void CorePrcs::Export::openFilesAnew(int slot)
{
    std::lock_guard hold(processor.settingsLock);
    if (processor.loaded.slot == slot && !processor.loaded.fallback)
        SlotFiles(processor.sources, processor.setup, processor.services.files, slot).open(processor.rate);
}
