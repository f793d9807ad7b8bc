#include "CoreMmry.h"

#include "CoreButl.h"
#include "ProgramCache.h"

#include <cstdio>
#include <mutex>

namespace {

// Returns the path of a file below a folder, or "0" if the name leads out of that folder.
CoreAnsx below(const CoreAnsx& subPath, const CoreAnsx& file)
{
    return pathBelow(subPath, file).value_or("0");
}

bool isCategory(int index)
{
    return index >= 0 && index < 3;
}

}

CoreMmry::CoreMmry(CoreSptr<CorePool> pool, LibrarySetup librarySetup, CoreSptr<CoreFsys> givenFiles,
                   CoreSptr<CoreFsys> preferredFiles)
    : setup(std::move(librarySetup)), overArchive(givenFiles != nullptr),
      files(givenFiles ? std::move(givenFiles) : std::make_shared<CoreFsys>(std::move(pool), setup.dataPath)),
      reader(files, std::move(preferredFiles), overArchive),
      cache(setup.cached && !overArchive ? ProgramCache::make(setup) : nullptr)
{
}

CoreMmry::CoreMmry(const CoreSptr<CoreMmry>& source, bool withoutDocuments)
    : CoreMmry(source->files->getpl(), LibrarySetup())
{
    std::lock_guard hold(source->lock);
    for (int slot = 0; slot < source->slots.size(); ++slot) {
        CoreMelc& copy = *slots.at(slot) = *source->slots.at(slot);
        if (withoutDocuments)
            copy.document.reset();
    }
}

CoreMmry::~CoreMmry() = default;

// Names, kinds and files of programs

template <class Field>
Field CoreMmry::read(int slot, Field CoreMelc::*field, Field otherwise)
{
    std::lock_guard hold(lock);
    const CoreMelc* program = slots.program(slot);
    return program ? program->*field : otherwise;
}

CoreAnsx CoreMmry::read(int slot, CoreAnsx CoreMelc::*field, const char* otherwise)
{
    return read<CoreAnsx>(slot, field, otherwise);
}

void CoreMmry::write(int slot, CoreAnsx CoreMelc::*field, const CoreAnsx& text)
{
    std::lock_guard hold(lock);
    if (CoreMelc* program = slots.program(slot))
        program->*field = text;
}

CoreAnsx CoreMmry::getnm(int slot)
{
    return read(slot, &CoreMelc::name);
}
CoreAnsx CoreMmry::getds(int slot)
{
    return read(slot, &CoreMelc::description);
}
CoreAnsx CoreMmry::getcv(int slot)
{
    return read(slot, &CoreMelc::vendor);
}
CoreAnsx CoreMmry::getcc(int slot)
{
    return read(slot, &CoreMelc::cachedFile);
}
CoreAnsx CoreMmry::getvs(int slot)
{
    return read(slot, &CoreMelc::vectorSubPath);
}
CoreAnsx CoreMmry::getpc(int slot)
{
    return read(slot, &CoreMelc::patch);
}
CoreAnsx CoreMmry::getpf(int slot)
{
    return read(slot, &CoreMelc::programFile, "");
}
CoreAnsx CoreMmry::getvt(int slot)
{
    return read(slot, &CoreMelc::veltaFile, "");
}
bool CoreMmry::iscnt(int slot)
{
    return getvt(slot) != "";
}
bool CoreMmry::isvtp(int slot)
{
    return read(slot, &CoreMelc::multiChain, false);
}
bool CoreMmry::getwp(int slot)
{
    return read(slot, &CoreMelc::packed, false);
}

bool CoreMmry::isEdited(int slot)
{
    return read(slot, &CoreMelc::edited, false);
}

void CoreMmry::setnm(int slot, const CoreAnsx& text)
{
    write(slot, &CoreMelc::name, text);
}
void CoreMmry::setds(int slot, const CoreAnsx& text)
{
    write(slot, &CoreMelc::description, text);
}
void CoreMmry::setap(int slot, const CoreAnsx& file)
{
    write(slot, &CoreMelc::programFile, file);
}
void CoreMmry::fceap(int slot, const CoreAnsx& file)
{
    write(slot, &CoreMelc::alternativeFile, file);
}

CoreAnsx CoreMmry::getct(int slot, int category)
{
    std::lock_guard hold(lock);
    const CoreMelc* program = slots.program(slot);
    return program && isCategory(category) ? program->categories[category] : "0";
}

void CoreMmry::setct(int slot, const CoreAnsx& text, int category)
{
    std::lock_guard hold(lock);
    CoreMelc* program = slots.program(slot);
    if (program && isCategory(category))
        program->categories[category] = setup.category(text);
}

void CoreMmry::setfp(int slot, const CoreAnsx& file)
{
    std::lock_guard hold(lock);
    if (CoreMelc* program = slots.program(slot))
        program->programFile = withoutProgramExtension(file) + (program->packed ? ".v2p" : ".xml");
}

CoreAnsx CoreMmry::getfp(bool& hasAlternative, int slot, bool bare)
{
    std::lock_guard hold(lock);
    const CoreMelc* program = slots.program(slot);
    hasAlternative = program && program->alternativeFile != "0";
    if (!program)
        return "0";
    return bare ? program->programFile : below(setup.programSubPath, program->programFile);
}

CoreAnsx CoreMmry::getfv(int slot, bool bare)
{
    std::lock_guard hold(lock);
    const CoreMelc* program = slots.program(slot);
    if (!program)
        return "0";
    const CoreAnsx file =
        CoreButl::setfx(program->vectorFile == "0" ? program->programFile : program->vectorFile, ".V2V");
    return bare ? file : below(setup.vectorSubPath, file);
}

CoreAnsx CoreMmry::getap(int slot, CoreAnsx& alternativeFile, int rate)
{
    std::lock_guard hold(lock);
    const CoreMelc* program = slots.program(slot);
    if (!program)
        return "0";
    if (rate > 0)
        alternativeFile = CoreButl::rplce(program->alternativeFile, sCratekhzvar, rate / 1000);
    return below(setup.programSubPath, alternativeFile);
}

CoreAnsx CoreMmry::zroap(int slot)
{
    std::lock_guard hold(lock);
    CoreMelc* program = slots.program(slot);
    return program ? std::exchange(program->alternativeFile, "0") : "0";
}

// Slots

CoreMelc CoreMmry::getel(int slot)
{
    std::lock_guard hold(lock);
    const CoreMelc* found = slots.at(slot);
    return found ? *found : CoreMelc();
}

void CoreMmry::setel(int slot, CoreMelc program)
{
    std::lock_guard hold(lock);
    if (CoreMelc* target = slots.at(slot))
        *target = std::move(program);
}

void CoreMmry::getel(int to, int from, const CoreSptr<CoreMmry>& source, bool withoutDocument)
{
    if (!SlotTable::isSlot(from))
        return;
    CoreMelc copy = source->getel(from);
    std::lock_guard hold(lock);
    CoreMelc* target = slots.at(to);
    if (!target)
        return;
    if (withoutDocument || !copy.document)
        copy.document = target->document;
    if (copy.valid)
        *target = std::move(copy);
    else
        target->reset();
}

void CoreMmry::mvepr(int from, int to, bool move)
{
    std::lock_guard hold(lock);
    CoreMelc* source = slots.at(from);
    CoreMelc* target = slots.at(to);
    if (!source || !target || source == target)
        return;
    if (move) {
        *target = std::exchange(*source, CoreMelc());
    } else {
        *target = *source;
        target->alternativeFile = target->patch = "0";
    }
}

void CoreMmry::clrpr(int slot)
{
    std::lock_guard hold(lock);
    if (CoreMelc* program = slots.program(slot))
        program->reset();
}

void CoreMmry::clear(int bank)
{
    std::lock_guard hold(lock);
    slots.reset(bank);
}

void CoreMmry::clear()
{
    std::lock_guard hold(lock);
    slots.reset();
}

int CoreMmry::srcnm(const CoreAnsx& name, bool exact)
{
    std::lock_guard hold(lock);
    if (name == "0")
        return -1;
    return slots.find([&](const CoreMelc& program) {
        return exact ? program.name == name : sameName(program.name == "0" ? "" : program.name, name);
    });
}

int CoreMmry::srcpf(const CoreAnsx& programFile)
{
    std::lock_guard hold(lock);
    return slots.find([&](const CoreMelc& program) { return sameName(program.programFile, programFile); });
}

int CoreMmry::getcf(int from)
{
    std::lock_guard hold(lock);
    if (!slots.at(from))
        return from < 0 ? from : -1;
    const int count = slots.size();
    for (int step = 0; step < count; ++step)
        if (const int slot = (from + step) % count; !slots.program(slot))
            return slot;
    return -1;
}

int CoreMmry::size_()
{
    std::lock_guard hold(lock);
    const int free = slots.nextFree(0);
    return free < 0 ? slots.size() : free;
}

int CoreMmry::sizet()
{
    std::lock_guard hold(lock);
    int count = 0;
    slots.forEachProgram([&](int, const CoreMelc&) { ++count; });
    return count;
}

int CoreMmry::getdm()
{
    std::lock_guard hold(lock);
    return slots.size();
}

int CoreMmry::getbk()
{
    return (getdm() - 1) / SlotTable::bankSize + 1;
}

// Browsing

int CoreMmry::getck(int start, short step)
{
    std::lock_guard hold(lock);
    return CategoryBrowse::next(slots, start, step, {});
}

int CoreMmry::getbk(int start, short step)
{
    std::lock_guard hold(lock);
    return browse.next(slots, start, step);
}

int CoreMmry::getbs()
{
    std::lock_guard hold(lock);
    return browse.list(slots);
}

int CoreMmry::getbc()
{
    std::lock_guard hold(lock);
    return browse.listTop(slots);
}

CoreAnsx CoreMmry::getbc(int index)
{
    std::lock_guard hold(lock);
    return browse.listed(index);
}

void CoreMmry::setbs(int level, const CoreAnsx& category)
{
    std::lock_guard hold(lock);
    browse.choose(level, category);
}

int CoreMmry::setbb(int levels)
{
    std::lock_guard hold(lock);
    return browse.move(levels);
}

void CoreMmry::pushb()
{
    std::lock_guard hold(lock);
    browse.push();
}

void CoreMmry::popb_()
{
    std::lock_guard hold(lock);
    browse.pop();
}

// Preset menu

void CoreMmry::setdc(const CoreSptr<const CoreDcry>& dictionary)
{
    std::lock_guard hold(lock);
    menu.attach(dictionary);
}

void CoreMmry::updtt(bool keepCase, iCpresetmenutypes type)
{
    std::lock_guard hold(lock);
    menu.build(slots, keepCase, type);
}

void CoreMmry::ordrt()
{
    std::lock_guard hold(lock);
    menu.sortTop();
}

void CoreMmry::settr(int depth, int index)
{
    std::lock_guard hold(lock);
    menu.setIndex(depth, index);
}

int CoreMmry::gettn()
{
    std::lock_guard hold(lock);
    return menu.count();
}

CoreAnsx CoreMmry::gette()
{
    std::lock_guard hold(lock);
    return menu.text();
}

CoreAnsx CoreMmry::gettt()
{
    std::lock_guard hold(lock);
    return menu.translatedText();
}

bool CoreMmry::islte()
{
    std::lock_guard hold(lock);
    return menu.isProgram();
}

CoreAnsx CoreMmry::menuTree()
{
    std::lock_guard hold(lock);
    return menu.tree();
}

CoreAnsx CoreMmry::mdump()
{
    std::lock_guard hold(lock);
    return menu.dump(slots);
}

// What the slots hold, as text

CoreAnsx CoreMmry::debug(const CoreAnsx& prefix, int wanted)
{
    std::lock_guard hold(lock);
    CoreAnsx lines;
    slots.forEachProgram([&](int slot, const CoreMelc& program) {
        if (wanted < 0 || wanted == slot)
            lines += prefix + slot + "- " + program.name + "-V(" + program.vectorFile + ")-P(" +
                     program.programFile + ")-A(" + program.alternativeFile + ")-S(" + program.vectorSubPath +
                     ")-PACKED" + static_cast<int>(program.packed) + "-CACHED" +
                     static_cast<int>(program.pending()) + "\n";
    });
    return lines;
}

void CoreMmry::debug(int slot)
{
    if (!SlotTable::isSlot(slot))
        return;
    const CoreMelc program = getel(slot);
    const auto line = [](const CoreAnsx& label, const CoreAnsx& value) {
        std::printf("%s%s\n", CoreButl::rpad_(label, 21, '.').c_str(), value.c_str());
    };
    std::printf("(%i)\n", slot);
    line("valid", static_cast<int>(program.valid));
    line("cache", static_cast<int>(program.pending()));
    line("waspacked", static_cast<int>(program.packed));
    line("velta plugin", static_cast<int>(program.multiChain));
    line("lazy load", static_cast<int>(program.lazy));
    line("name", program.name);
    line("programfilename", program.programFile);
    for (int i = 0; i < 3; ++i)
        line(CoreAnsx("category") + i, program.categories[i]);
    line("description", program.description);
    line("vendor", program.vendor);
    line("cached file", program.cachedFile);
    line("vectorsubpath", program.vectorSubPath);
    line("patch", program.patch.SubString(1, 40));
    line("alternativeprogfilen", program.alternativeFile);
    line("veltafile", program.veltaFile);
    if (program.document)
        line("xml", program.document->settc().SubString(1, 40));
}
