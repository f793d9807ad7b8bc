#include "CoreXutl.h"
#include "StudioRig.h"
#include "Walk.h"

#include <map>

// A random test (Walk.h) of a musician who works on two tracks, which share his programs. After any sequence
// of actions, a reopened track must sound as before. Each program must have the changes that he has made to
// it in that track, or else those that were saved last. No file may change except the one that he saves.

namespace {

using Impression = Effect::Impression;

std::string shown(const std::string& text)
{
    return text;
}
std::string shown(const Impression& impression)
{
    return (impression.look + impression.level).str();
}
template <class Values>
std::string shown(const Values& values)
{
    return testing::PrintToString(values);
}

class Musician {
public:
    static const std::vector<Walk<Musician>::Deed> deeds;

    Musician();
    std::string surprise();    // the first difference from the model, or an empty string

private:
    // Whether the musician has changed a program in one track. If not, the program is loaded from its file.
    // `andBack` means that he has changed it back to the content of its file. Then later changes of the file
    // may or may not be loaded.
    enum Touched { no, andBack, yes };
    struct Program {
        Impression made;    // the program as the musician has left it in the track
        Touched touched = no;
    };
    struct Track {
        std::unique_ptr<Effect> effect;
        int rate = 44100;
        std::map<std::string, Program> programs;
        Program arrived;                // the program that plays, as it was loaded or saved last
        Impression began;               // the first program, as its file was when the track was opened
        Effect::Settings settings{};    // settings that the track has read or saved last
    };
    struct State {
        CoreAnsx text;
        std::string plays;
        std::map<std::string, Impression> held;
    };
    struct File {
        std::string content;
        Impression sounds;
    };

    template <class Value>
    void expect(const std::string& what, const Value& found, const Value& expected);
    void hears(const std::string& program);
    template <class Change>
    void changes(Change change);

    void chooses(const std::string& program);
    void save();
    void saveWhileMoving(unsigned number);
    void saveAs();
    void overwrite(int slot);
    void remove(int slot);
    State saveSession();
    void restore(const State& state);
    void reopen();
    void open(const State& state);
    void renameFile(const std::string& program);
    void getProgram(const std::string& like);
    void saveLibrary();
    void saveSettings();
    void isSaved(const std::string& program);
    void isInFile(const std::string& program, const Impression& sounds);
    std::map<std::string, std::string> readFiles() const;

    TemporaryFolder folder;
    Track track, other;
    std::map<std::string, File> files;
    Effect::Settings settings{};    // settings in the setup file
    std::vector<State> states;
    std::string surprised;
};

const std::vector<Walk<Musician>::Deed> Musician::deeds = {
    {"He chooses a program",
     [](Musician& he, unsigned number) {
         const auto [slot, program] = he.track.effect->place(number);
         he.track.effect->run("READPROGRAM", {{"NEWPROGRAM", slot}});
         he.chooses(program);
     }},
    {"He chooses one by MIDI",
     [](Musician& he, unsigned number) {
         const auto [slot, program] = he.track.effect->place(number);
         he.track.effect->run("READPROGRAM", {{"NEWPROGRAM", slot}, {"MIDICHANNEL", 1}});
         he.chooses(program);
     }},
    {"He chooses one in the host's menu",
     [](Musician& he, unsigned number) {
         Effect& effect = *he.track.effect;
         const int preset = static_cast<int>(number) % effect.presets();
         const std::string program = effect.presetFile(preset);
         effect.setck(effect.getbs(Property::presetState, At(preset)), false);
         he.chooses(program);
     }},
    {"He has another client choose one",
     [](Musician& he, unsigned number) {
         const auto [slot, program] = he.track.effect->place(number);
         he.track.effect->setbi(Property::loadProgram, slot);
         he.chooses(program);
     }},
    {"He goes on to the next one",
     [](Musician& he, unsigned) {
         he.track.effect->run("READPROGRAMSKIPINIT", {{"NEWPROGRAM", "next"}});
         if (const auto [slot, program] = he.track.effect->place(); slot != 0)    // 0: there was no next one
             he.chooses(program);
     }},
    {"He moves a control",
     [](Musician& he, unsigned number) {
         he.changes(
             [=](Effect& effect) { effect.setbd(Property::livePosition, number % 100 / 100.0, At(0)); });
     }},
    {"He moves the gain",
     [](Musician& he, unsigned number) {
         he.changes(
             [=](Effect& effect) { effect.setbd(Property::livePosition, number % 100 / 100.0, At(9)); });
     }},
    {"He sets an LFO",
     [](Musician& he, unsigned number) {
         he.changes([=](Effect& effect) { effect.setbd(Property::setLfoFastest, number % 20 + 1, At(0)); });
     }},
    {"He adds the dry sound",
     [](Musician& he, unsigned number) {
         he.changes([=](Effect& effect) { effect.setbd(Property::dry, number % 10 / 10.0); });
     }},
    {"He feeds it back",    // the feedback is low enough for the sound to become steady
     [](Musician& he, unsigned number) {
         he.changes([=](Effect& effect) { effect.setbd(Property::feedback, number % 5 / 20.0); });
     }},
    {"He renames the program",
     [](Musician& he, unsigned number) {
         const char* names[] = {"Hall", "Plate", "Mine", "Cabinet"};
         he.changes([name = names[number % 4]](Effect& effect) {
             effect.setbs(Property::programName, name);
             effect.setbs(Property::slotName, name, At(effect.place().slot));
         });
     }},
    {"He presses BYPASS",
     [](Musician& he, unsigned) {
         he.changes(
             [](Effect& effect) { effect.setbb(Property::bypassed, !effect.getbb(Property::bypassed)); });
     }},
    {"He presses SAVE", [](Musician& he, unsigned) { he.save(); }},
    {"He moves a control while he saves", [](Musician& he, unsigned number) { he.saveWhileMoving(number); }},
    {"He presses SAVEAS", [](Musician& he, unsigned) { he.saveAs(); }},
    {"He presses OVWRTE",
     [](Musician& he, unsigned number) { he.overwrite(static_cast<int>(number) % 8 + 1); }},
    {"He presses DELETE",
     [](Musician& he, unsigned number) { he.remove(he.track.effect->place(number).slot); }},
    {"He saves after somebody has removed the file",
     [](Musician& he, unsigned) {
         CoreXutl::delfl(he.folder / ("Programs/" + he.track.effect->place().program + ".xml"));
         he.save();
     }},
    {"Somebody brings a program, and he opens his project again",
     [](Musician& he, unsigned number) { he.getProgram(he.track.effect->place(number).program); }},
    {"He saves the library", [](Musician& he, unsigned) { he.saveLibrary(); }},
    {"He changes a setting, and may save them all",
     [](Musician& he, unsigned number) {
         he.track.effect->change(number % 4, static_cast<int>(number) / 4 % 100 + 1);
         if (number % 3 > 0)
             he.saveSettings();
     }},
    {"He saves the settings", [](Musician& he, unsigned) { he.saveSettings(); }},
    {"He saves the session", [](Musician& he, unsigned) { he.saveSession(); }},
    {"He undoes, or brings what another track had",
     [](Musician& he, unsigned number) {
         if (!he.states.empty())
             he.restore(he.states[number % he.states.size()]);
     }},
    {"He changes the rate",
     [](Musician& he, unsigned number) {
         constexpr int rates[] = {44100, 48000, 96000};
         Effect& effect = *he.track.effect;
         effect.setbi(Property::modelRate, he.track.rate = rates[number % 3]);
         if (effect.getbb(Property::needsRate))
             effect.run("DYNAMICRELOAD");
         const std::string program = effect.place().program;
         he.expect(program, effect.impression(), he.track.programs[program].made);
     }},
    {"He reopens the session", [](Musician& he, unsigned) { he.reopen(); }},
    {"He renames a file, and opens his project again",
     [](Musician& he, unsigned number) { he.renameFile(he.track.effect->place(number).program); }},
    {"He turns to the other track", [](Musician& he, unsigned) { std::swap(he.track, he.other); }},
};

Musician::Musician()
{
    static const Studio studio;
    std::filesystem::copy(studio.folder.path, folder.path, std::filesystem::copy_options::recursive);
    const auto contents = readFiles();
    Effect first(folder, track.rate);
    for (unsigned number = 0; number < contents.size(); ++number) {
        const auto [slot, program] = first.place(number);
        first.setbi(Property::loadProgram, slot);
        files[program] = {contents.at(program), first.impression()};
    }
    for (Track* each : {&other, &track}) {
        each->effect = std::make_unique<Effect>(folder, each->rate);
        each->settings = settings = each->effect->settings();
        each->began = each->arrived.made = each->programs["INIT"].made = files["INIT"].sounds;
    }
    hears("INIT");
}

std::map<std::string, std::string> Musician::readFiles() const
{
    std::map<std::string, std::string> contents;
    for (const auto& file : std::filesystem::directory_iterator(folder / "Programs"))
        contents[programOf(file.path().filename().string())] = readFile(file.path().string()).value();
    return contents;
}

template <class Value>
void Musician::expect(const std::string& what, const Value& found, const Value& expected)
{
    if (surprised == "" && !(found == expected))
        surprised = what + " is\n  " + shown(found) + "\nand not\n  " + shown(expected);
}

std::string Musician::surprise()
{
    for (const auto& [program, content] : readFiles())
        expect("The file of " + program, content, files[program].content);
    return surprised;
}

// Checks that a program plays as the musician has left it in this track.
void Musician::hears(const std::string& program)
{
    expect("What plays", track.effect->place().program, program);
    track.arrived = track.programs[program];
    expect(program, track.effect->impression(), track.arrived.made);
}

void Musician::chooses(const std::string& program)
{
    const Impression& inFile = files[program].sounds;
    Program& known = track.programs[program];
    if (known.touched == no || (known.touched == andBack && track.effect->impression() == inFile))
        known.made = inFile;
    hears(program);
}

template <class Change>
void Musician::changes(Change change)
{
    change(*track.effect);
    const std::string program = track.effect->place().program;
    const Impression made = track.effect->impression();
    const bool isBack = (made == track.arrived.made && track.arrived.touched != yes) ||
                        made == files[program].sounds;    // the file may be newer than the loaded program
    track.programs[program] = {made, isBack ? andBack : yes};
}

void Musician::isSaved(const std::string& program)
{
    track.programs[program].touched = no;
    track.arrived = track.programs[program];
    isInFile(program, track.arrived.made);
}

// Notes the new content of a program's file. If the other track has made the same changes, the program is
// treated as `andBack` there.
void Musician::isInFile(const std::string& program, const Impression& sounds)
{
    files[program] = {readFiles()[program], sounds};
    if (Program& there = other.programs[program]; there.made == sounds && there.touched == yes)
        there.touched = andBack;
}

void Musician::save()
{
    track.effect->run("SAVEPROGRAM");
    isSaved(track.effect->place().program);
}

// The saved file may have the control's position from before or after the change.
void Musician::saveWhileMoving(unsigned number)
{
    Effect& effect = *track.effect;
    const std::string program = effect.place().program;
    const double position = number % 100 / 100.0;
    const Impression before = effect.impression();
    std::thread saving([&] { effect.run("SAVEPROGRAM"); });
    std::this_thread::sleep_for(std::chrono::microseconds(number));    // varies the moment of the change
    effect.setbd(Property::livePosition, position, At(0));
    saving.join();

    const Impression made = effect.impression();
    CoreXml_ file;
    file.getfc(readFiles()[program]);
    const bool isIn = std::abs(file.getrt()->getcd("PROGRAM")->getld("MIX1") - (2 * position - 1)) < 1e-5;
    isInFile(program, isIn ? made : before);
    track.programs[program] = {made, isIn ? andBack : yes};
    track.arrived = {files[program].sounds};
}

// Saves the program under a new name. The old program is again as it was when it was loaded or saved last.
void Musician::saveAs()
{
    const std::string before = track.effect->place().program;
    track.effect->run("VERSIONING", {{"VERSIONINGNAME", track.effect->getbs(Property::newProgramFile)}});
    const std::string program = track.effect->place().program;
    expect<std::string>("The file", files[program].content != "" ? "an old one" : "a new one", "a new one");
    track.programs[program] = std::exchange(track.programs[before], track.arrived);
    isSaved(program);
}

// Moves the program to another slot. The program that was there is in the library again after the next start,
// without unsaved changes.
void Musician::overwrite(int slot)
{
    Effect& effect = *track.effect;
    const auto [from, program] = effect.place();
    if (from == 0 || from == slot)
        return;
    track.programs.erase(effect.programIn(slot));
    effect.setbi(Property::program, slot);
    effect.run("OVERWRITEMEMORYLOC", {{"OLDPROGRAM", from}, {"NEWPROGRAM", slot}});
    expect("What plays", effect.place().program, program);
}

void Musician::remove(int slot)
{
    Effect& effect = *track.effect;
    const int next = effect.getbi(Property::nextSlot, At(slot + 1, 1));
    if (slot == 0 || next == slot)
        return;
    track.programs.erase(effect.programIn(slot));
    if (slot != effect.place().slot) {
        effect.run("DELETEMEMORYLOC", {{"PROG", slot}});
    } else {
        effect.run("REPLACEMEMORYLOC", {{"OLDPROGRAM", slot}, {"NEWPROGRAM", next}});
        chooses(effect.place().program);
    }
}

// Saves a session. In addition to the playing program, it must contain all programs that the musician has
// changed, and none that he has only listened to.
Musician::State Musician::saveSession()
{
    State state = {track.effect->getck(false), track.effect->place().program, {}};
    const CoreAnsx session = state.text.UpperCase();
    for (const auto& [program, known] : track.programs) {
        const bool held = session.AnsiPos("<ORIGINALFILENAME> " + program + ".XML") > 0;
        if (program != state.plays && known.touched == (held ? no : yes))
            expect<std::string>("The session", (held ? "with " : "without ") + program,
                                (held ? "without " : "with ") + program);
        if (held || program == state.plays)
            state.held[program] = known.made;
    }
    states.push_back(state);
    return state;
}

// Restores a state. The state of an untouched effect brings back the first program, as it was when the track
// was opened.
void Musician::restore(const State& state)
{
    const bool isFresh = state.text == CorePrcs::sCemptyxml;
    const bool isThere = isFresh && track.effect->getck(false) == state.text;
    track.effect->setck(state.text, false);
    for (const auto& [program, then] : isFresh ? std::map{std::pair(state.plays, track.began)} : state.held)
        track.programs[program] = {then, isThere ? no : then == files[program].sounds ? andBack : yes};
    hears(state.plays);
}

void Musician::reopen()
{
    const auto places = track.effect->places();
    const State state = saveSession();
    open(state);
    for (const auto& [slot, program] : places)
        if (state.text != CorePrcs::sCemptyxml)
            expect("What is at " + std::to_string(slot), track.effect->programIn(slot), program);
}

// Opens a session in a new effect, which must list each program file once.
void Musician::open(const State& state)
{
    track.effect = std::make_unique<Effect>(folder, track.rate);
    track.settings = settings;
    track.began = files["INIT"].sounds;
    track.programs.clear();
    restore(state);
    for (const auto& [program, content] : readFiles())
        expect(program, std::ranges::count(track.effect->places(), program, &Effect::Place::program), 1L);
}

// Renames a program's file. The new name is in capitals, which must not matter to the sessions.
void Musician::renameFile(const std::string& program)
{
    if (program == "INIT" || files[program].content == "")
        return;
    std::string name = program;
    while (files[name].content != "")
        name += " OF OLD";
    const auto path = [&](const std::string& of) {
        return existingPath(folder / ("Programs/" + of + ".xml"));
    };
    const State state = saveSession();
    std::swap(track, other);
    const State otherState = saveSession();
    std::filesystem::rename(path(program), folder / ("Programs/" + name + ".xml"));
    files[name] = std::exchange(files[program], {});
    open(otherState);
    std::swap(track, other);
    open(state);
}

// Adds a copy of a program, in a file of another name.
void Musician::getProgram(const std::string& like)
{
    if (files[like].content == "")
        return;
    std::string name = "A " + like;    // sorts first, and so moves other new programs to later slots
    while (files[name].content != "")
        name = "A " + name;
    files[name] = files[like];
    replaceFile(folder / ("Programs/" + name + ".xml"), files[name].content);
    reopen();
}

// Saves the first bank as the library. The next start must list the programs in this order.
void Musician::saveLibrary()
{
    track.effect->run("SAVEBANK", {{"LIBRARY", "rom.xml"}, {"BANK", "+0"}});
    auto bank = track.effect->firstBank();
    std::erase_if(bank, [&](const std::string& program) { return files[program].content == ""; });
    expect("The library", Effect(folder, track.rate).firstBank(), bank);
}

// Saves the settings. A save adds the settings that were changed in this track to those that other tracks
// have saved.
void Musician::saveSettings()
{
    const Effect::Settings present = track.effect->settings();
    for (size_t i = 0; i < present.size(); ++i)
        if (present[i] != track.settings[i])
            settings[i] = present[i];
    track.settings = present;
    track.effect->savem();
    expect("The settings", Effect(folder, track.rate).settings(), settings);
}
}

TEST(Musician, tracksAndFilesStayAsTheMusicianLeftThem)
{
    Walk<Musician>(Musician::deeds).go(30, 30);
}
