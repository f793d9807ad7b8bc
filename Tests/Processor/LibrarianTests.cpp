#include "CoreXutl.h"
#include "StudioRig.h"
#include "Walk.h"

#include <map>

// A random test (Walk.h) of a user who keeps his programs in banks. He loads, saves and clears banks, while
// program files are added and removed. After any sequence of actions, each program must be in the slot where
// he has put it, with the changes that he has made there. This must also be true after he has reopened his
// session.

namespace {

bool isSame(double position, double other)    // files store six digits
{
    return std::abs(position - other) < 1e-5;
}

class Librarian {
public:
    static const std::vector<Walk<Librarian>::Deed> deeds;

    Librarian();
    std::string surprise();

private:
    struct Program {
        std::string file;
        double inFile = 0;                   // position of the control when the effect last read the file
        std::optional<double> position{};    // unsaved position of the control, if he has changed it
    };
    using Memory = std::map<int, Program>;    // programs by their slots
    struct State {
        CoreAnsx text;
        Memory memory;
        int slot;
    };

    int slotOf(unsigned number) const { return std::next(memory.begin(), number % memory.size())->first; }
    static std::pair<int, int> slotsOf(int bank) { return {bank * 100, bank * 100 + 99}; }
    void chooses(int slot);
    void comes(int slot);
    void comesNext();
    void moves();
    void saves();
    void loadsBank(int bank, const std::string& library);
    void clears(int bank);
    void savesBank(int bank);
    void removes(int slot);
    void writes(const std::string& program);
    State savesSession();
    void restores(const State& state);
    void reopens();

    TemporaryFolder folder;
    std::unique_ptr<Effect> effect;
    std::map<std::string, double> files;    // positions of the control in the programs' files
    std::map<std::string, std::vector<std::string>> libraries;
    Memory memory;
    int playing = 0;
    double position = 0.5;
    unsigned moved = 0;
    std::vector<State> states;
};

const std::vector<Walk<Librarian>::Deed> Librarian::deeds = {
    {"He chooses a program", [](Librarian& he, unsigned number) { he.chooses(he.slotOf(number)); }},
    {"He moves its control", [](Librarian& he, unsigned) { he.moves(); }},
    {"He saves it", [](Librarian& he, unsigned) { he.saves(); }},
    {"He loads a bank",
     [](Librarian& he, unsigned number) {
         const auto library = std::next(he.libraries.begin(), number / 2 % he.libraries.size());
         he.loadsBank(number % 2 + 1, library->first);
     }},
    {"He clears a bank", [](Librarian& he, unsigned number) { he.clears(number % 2 + 1); }},
    {"He saves a bank", [](Librarian& he, unsigned number) { he.savesBank(number % 3); }},
    {"He deletes a program", [](Librarian& he, unsigned number) { he.removes(he.slotOf(number)); }},
    {"A file goes",
     [](Librarian& he, unsigned number) {
         const auto file = std::next(he.files.begin(), number % he.files.size());
         if (file->first == "INIT")
             return;
         CoreXutl::delfl(he.folder / ("Programs/" + file->first + ".xml"));
         he.files.erase(file);
     }},
    {"A file comes, or another of that name",
     [](Librarian& he, unsigned number) {
         const char* programs[] = {"HALL", "PLATE", "CABINET", "GIFT"};
         he.writes(programs[number % 4]);
     }},
    {"He undoes",
     [](Librarian& he, unsigned number) {
         if (!he.states.empty())
             he.restores(he.states[number % he.states.size()]);
     }},
    {"He saves the session", [](Librarian& he, unsigned) { he.savesSession(); }},
    {"He opens his session again", [](Librarian& he, unsigned) { he.reopens(); }},
};

Librarian::Librarian()
{
    static const Studio studio;
    std::filesystem::copy(studio.folder.path, folder.path, std::filesystem::copy_options::recursive);
    effect = std::make_unique<Effect>(folder, 44100);
    for (const auto& [slot, program] : effect->places()) {
        memory[slot] = {program, position};
        files[program] = position;
        libraries["rom.xml"].push_back(program);
    }
}

std::string Librarian::surprise()
{
    std::map<int, std::string> expected, found;
    for (const auto& [slot, program] : memory)
        expected[slot] = program.file;
    for (const auto& [slot, program] : effect->places())
        found[slot] = program;
    const double control = effect->getbd(Property::position, At(0));
    if (found == expected && effect->place().slot == playing && isSame(control, position))
        return {};
    const auto shown = [](const auto& programs, int slot, double at) {
        return testing::PrintToString(programs) + ", " + std::to_string(slot) + " plays at " +
               std::to_string(at);
    };
    return "There is\n  " + shown(found, effect->place().slot, control) + "\nand not\n  " +
           shown(expected, playing, position);
}

void Librarian::chooses(int slot)
{
    effect->run("READPROGRAM", {{"NEWPROGRAM", slot}});
    comes(slot);
}

// An unchanged program has the position of its file, unless the file is gone.
void Librarian::comes(int slot)
{
    playing = slot;
    Program& program = memory.at(slot);
    if (const auto file = files.find(program.file); file != files.end() && !program.position)
        program.inFile = file->second;
    position = program.position.value_or(program.inFile);
}

void Librarian::moves()
{
    position = ++moved % 1000 / 1000.0;    // the next of 1000 positions
    effect->setbd(Property::position, position, At(0));
    memory[playing].position = position;
}

void Librarian::saves()
{
    effect->run("SAVEPROGRAM");
    files[memory[playing].file] = position;
    memory[playing] = {memory[playing].file, position};
}

void Librarian::loadsBank(int bank, const std::string& library)
{
    effect->run("READSETUP", {{"BANK", bank}, {"LIBRARY", library}});
    auto [slot, last] = slotsOf(bank);
    memory.erase(memory.lower_bound(slot), memory.upper_bound(last));
    for (const std::string& program : libraries[library])
        if (files.contains(program))
            memory[slot++] = {program, files[program]};
    comesNext();
}

// If the program that played is gone, the next one plays. If there is no next one, the first program plays.
void Librarian::comesNext()
{
    const auto next = memory.lower_bound(playing);
    comes(next == memory.end() ? 0 : next->first);
}

void Librarian::clears(int bank)
{
    effect->run("CLEARBANK", {{"BANK", bank}});
    const auto [first, last] = slotsOf(bank);
    memory.erase(memory.lower_bound(first), memory.upper_bound(last));
    comesNext();
}

// Saves a bank. The next start loads the first bank from rom.xml.
void Librarian::savesBank(int bank)
{
    const std::string library = bank == 0 ? "rom.xml" : "bank" + std::to_string(bank) + ".xml";
    effect->run("SAVEBANK", {{"BANK", "+" + std::to_string(bank)}, {"LIBRARY", library}});
    const auto [first, last] = slotsOf(bank);
    if (memory.lower_bound(first) == memory.upper_bound(last))
        return;    // an empty bank replaces no library
    libraries[library].clear();
    for (auto program = memory.lower_bound(first); program != memory.upper_bound(last); ++program)
        libraries[library].push_back(program->second.file);
}

void Librarian::removes(int slot)
{
    if (slot == 0 || slot == playing)
        return;
    effect->run("DELETEMEMORYLOC", {{"PROG", slot}});
    memory.erase(slot);
}

void Librarian::writes(const std::string& program)
{
    files[program] = ++moved % 1000 / 1000.0;
    CoreXml_ document;
    document.getfc(readFile(folder / "Programs/Init.xml").value());
    document.pappr({"PROGRAM", "MIX1"}, 2 * files[program] - 1, true);
    document.settf(folder / ("Programs/" + program + ".xml"), true);
}

Librarian::State Librarian::savesSession()
{
    State state = {effect->getck(false), memory, playing};
    state.memory[playing].position = position;    // restores() needs the position of the playing program
    if (state.text == CorePrcs::sCemptyxml)       // an unchanged session contains no slots
        state.memory = {{playing, state.memory[playing]}};
    else
        states.push_back(state);
    return state;
}

// Restores a session. Programs that the session contains are restored as they were saved. Programs that it
// only lists return to their slots if their files exist, and may have later changes. All other programs may
// get new slots. A program may be treated as changed even if its control has the position from the file, as
// other values may differ.
void Librarian::restores(const State& state)
{
    effect->setck(state.text, false);
    memory.clear();
    for (const auto& [slot, program] : effect->places())
        memory[slot] = {program, effect->positionIn(slot),
                        effect->isEdited(slot) ? std::optional(effect->positionIn(slot)) : std::nullopt};
    for (const auto& [slot, program] : state.memory) {
        const auto file = files.find(program.file);
        if (program.position) {
            const bool isInFile = file != files.end() && isSame(*program.position, file->second);
            memory[slot] = {program.file, *program.position,
                            isInFile && !effect->isEdited(slot) ? std::nullopt : program.position};
        } else if (file != files.end()) {
            memory[slot].file = program.file;
        }
    }
    playing = state.slot;
    position = *state.memory.at(playing).position;
}

void Librarian::reopens()
{
    const State state = savesSession();
    effect = std::make_unique<Effect>(folder, 44100);
    restores(state);
}

}

TEST(Librarian, findsEachProgramWhereHeHasPutIt)
{
    Walk<Librarian>(Librarian::deeds).go(30, 30);
}
