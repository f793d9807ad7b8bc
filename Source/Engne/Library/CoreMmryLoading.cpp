#include "CoreButl.h"
#include "CoreLog_.h"
#include "CoreMmry.h"
#include "ProgramCache.h"
#include "ProgramList.h"
#include "ProgramScan.h"

#include <mutex>

bool CoreMmry::loads(const CoreAnsx& listFile, int bank, const LoadOptions& options)
{
    std::lock_guard hold(lock);
    return loadList(listFile, listFile == "0" ? scanText : "0", bank, options);
}

bool CoreMmry::injct(const CoreAnsx& listText, int slot, int rateKHz, bool forcedRate, bool lazy)
{
    std::lock_guard hold(lock);
    const auto file = [&] {
        const CoreMelc* program = slots.program(slot);
        return program ? program->programFile : CoreAnsx();
    };
    const CoreAnsx before = file();
    loadList("0", listText, {},
             {.rateKHz = rateKHz, .forcedRate = forcedRate, .lazy = lazy, .categoryInBrackets = true});
    return file() != before;
}

// Loads a program list from a text, or from a file if the text is "0". Programs go into free slots from the
// beginning of `bank` on, or without `bank` into the slots that `SEQUENCE` names.
bool CoreMmry::loadList(const CoreAnsx& listFile, const CoreAnsx& text, std::optional<int> bank,
                        const LoadOptions& options)
{
    CoreXml_ document;
    try {
        if (text != "0")
            document.getfc(text);
        else if (const auto file = pathBelow(setup.setupSubPath, listFile))
            files->getff(document, *file);
    } catch (const CoreAnsx&) {
        CoreLog_::logtg("SETUP", 1);
    }
    const CoreNode* listElement = document.getrt() ? document.getrt()->getcd("SETUP") : nullptr;
    if (!listElement)
        return false;
    if (bank && options.clearBank)
        slots.reset(*bank);

    const auto programs = ProgramList::programsOf(*listElement);
    Reading reading;
    int free = bank && *bank <= SlotTable::lastBank ? *bank * SlotTable::bankSize : -1;
    const int count = static_cast<int>(programs.size());
    for (int i = 0; i < count; ++i) {
        if (bank)
            free = slots.nextFree(free);
        const int number = bank ? free : programs[i].sequence;
        CoreMelc* slot = slots.at(number);
        if (!slot)
            break;
        if (programs[i].load)
            loadSlot = number;
        if (!bank && cache)
            cache->forget(*slot, reading.finder);
        if (slot->valid)
            slot->reset();

        ProgramEntry entry = programs[i].entry;
        slot->alternativeFile = replaceRate(entry.file, options);
        if (fillFromCache(*slot, entry, reading))
            continue;
        CoreLog_::debug(CoreAnsx("caching file ") + (i + 1) + "/" + count + ": " + entry.file, 0, 2);
        if (options.lazy && number != 0)
            registerLazily(*slot, entry);
        else if (!load(*slot, entry, options.categoryInBrackets, reading))
            CoreLog_::loger(entry.file, 3);    // the program can't be read, so the slot stays free
    }
    if (cache)
        cache->save();
    return true;
}

// Replaces "$RATEKHZ" in a file name by the rate. Returns the name with "$RATEKHZ" if the slot is to keep
// that name for other rates, otherwise "0".
CoreAnsx CoreMmry::replaceRate(CoreAnsx& file, const LoadOptions& options)
{
    if (options.rateKHz <= 0 || file.AnsiPos(sCratekhzvar) == 0)
        return "0";
    const CoreAnsx withVariable = std::exchange(file, CoreButl::rplce(file, sCratekhzvar, options.rateKHz));
    return options.forcedRate ? "0" : withVariable;
}

bool CoreMmry::fillFromCache(CoreMelc& slot, const ProgramEntry& entry, Reading& reading)
{
    auto known = cache ? cache->find(entry, reading.finder) : std::nullopt;
    if (!known)
        return false;
    known->alternativeFile = slot.alternativeFile;
    slot = std::move(*known);
    return true;
}

void CoreMmry::registerLazily(CoreMelc& slot, const ProgramEntry& entry)
{
    CoreMelc program;
    program.valid = true;
    program.lazy = true;
    program.packed = programExtension(entry.file) == CoreButl::sCextv2p;
    program.name = programName(entry.file);
    program.programFile = program.vectorFile = entry.file;
    program.cachedFile = "0";
    program.vectorSubPath = entry.vectorSubPath;
    program.patch = entry.patch;
    program.alternativeFile = slot.alternativeFile;
    slot = std::move(program);
}

// Reads a program into a slot. If the program can't be read, the slot stays as it was, but without a
// document.
bool CoreMmry::load(CoreMelc& slot, const ProgramEntry& entry, bool categoryInBrackets, Reading& reading)
{
    auto program = reader.read(setup, entry, slot, categoryInBrackets, reading);
    if (!program) {
        slot.document.reset();
        return false;
    }
    slot = std::move(*program);
    if (cache && !slot.multiChain)
        cache->keep(slot, reading.finder);
    return true;
}

void CoreMmry::loadAgain(CoreMelc& slot, const CoreAnsx& vectorSubPath)
{
    Reading reading;
    load(slot, {slot.programFile, vectorSubPath, slot.patch}, false, reading);
    if (cache)
        cache->save();
}

bool CoreMmry::saves(const CoreAnsx& listFile, int bank)
{
    std::lock_guard hold(lock);
    const auto path = pathBelow(setup.dataPath + setup.setupSubPath, listFile);
    if (!path || bank < 0 || bank > SlotTable::lastBank)
        return false;
    ProgramList document;
    const int first = bank * SlotTable::bankSize;
    for (int slot = first; slot < first + SlotTable::bankSize; ++slot)
        if (const CoreMelc* program = slots.program(slot))
            document.add(slot, {program->programFile, program->vectorSubPath, program->patch});
    return document.xml().settf(*path, true);
}

int CoreMmry::getpr()
{
    std::lock_guard hold(lock);
    return loadSlot;
}

void CoreMmry::init2()
{
    std::lock_guard hold(lock);
    if (cache)
        cache->tidyLog();
}

bool CoreMmry::isc2l()
{
    std::lock_guard hold(lock);
    return cache && cache->hasScanned();
}

void CoreMmry::scanp(bool force)
{
    std::lock_guard hold(lock);
    if (cache)
        cache->scanned();
    if (!force || overArchive)
        return;

    std::set<std::string> knownNames;
    slots.forEachProgram(
        [&](int, const CoreMelc& program) { knownNames.insert(fileKey(programName(program.programFile))); });
    ProgramList document;
    int sequence = 0;
    for (const ProgramEntry& program : scanPrograms(setup, knownNames))
        document.add(sequence++, program);
    scanText = document.xml().settc();
    document.xml().settf(setup.dataPath + setup.setupSubPath + sCscanboot, true);
}

// Documents

CoreAnsx CoreMmry::getvl(int slot, bool dropCache)
{
    std::lock_guard hold(lock);
    CoreMelc* program = slots.program(slot);
    if (!program)
        return "0";
    if (cache && dropCache) {
        FileFinder finder;
        cache->forget(*program, finder);
    }
    if (program->pending())
        loadAgain(*program, program->vectorSubPath);
    return program->document ? program->document->settc() : "0";
}

void CoreMmry::setvl(int slot, const CoreAnsx& text, bool keepCache)
{
    auto document = std::make_shared<CoreXml_>();
    document->getfc(text);
    std::lock_guard hold(lock);
    CoreMelc* program = slots.at(slot);
    if (!program)
        return;
    program->valid = program->edited = true;
    program->lazy = false;
    program->document = std::move(document);
    if (cache && !keepCache) {
        FileFinder finder;
        cache->forget(*program, finder);
    }
}

void CoreMmry::fix_l(int slot, bool keepVectorSubPath)
{
    std::lock_guard hold(lock);
    if (CoreMelc* program = slots.program(slot))
        loadAgain(*program, keepVectorSubPath ? program->vectorSubPath : "0");
}

void CoreMmry::renew(int slot)
{
    std::lock_guard hold(lock);
    CoreMelc* program = slots.program(slot);
    if (!program || program->edited || !program->source)
        return;
    FileFinder finder;
    const FileStamp now = finder.stampOf(program->veltaFile == "" ? program->cachedFile : program->veltaFile);
    if (now && now != program->source)
        loadAgain(*program, program->vectorSubPath);
}
