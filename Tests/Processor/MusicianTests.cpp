#include "ProgramRig.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

// A musician at work. Whatever he does, in whatever order: what he hears after reopening is what he heard
// before, each program has what he has made of it, and no file changes but the one that he saves.

namespace {

// His programs, two of them of one name. Each is as loud as its response and the first control say.
struct Studio : DataFolder {
    Studio()
    {
        add("Init", "Init", 0.3);
        add("Hall", "Hall", 0.4);
        add("Hall from last year", "Hall", 0.5);
        add("Plate", "Plate", 0.6);
        add("Cabinet", "Cabinet", 0.7);
    }
    void add(const std::string& file, const std::string& name, double level) const
    {
        wave(file, {level});
        program(file,
                "<NAME>" + name +
                    "</NAME><MIX1>0.0</MIX1><H1><ELEMENT><VECTOR><COMMON><OT1><LENGTH>1000</LENGTH></OT1>"
                    "</COMMON><ELEMENT><FILENAME>" +
                    file +
                    "</FILENAME></ELEMENT></VECTOR><CONTROL><GAINSOURCE>MIX1</GAINSOURCE></CONTROL>"
                    "</ELEMENT></H1>");
    }
};

// A program is known by its file. Libraries may have its name in capitals.
std::string programOf(const CoreAnsx& file)
{
    return CoreButl::setfx(file, "").UpperCase().str();
}

class Effect : public CorePrcs {
public:
    Effect(const TemporaryFolder& folder, int rate)
        : CorePrcs(
              {.pool = std::make_shared<CorePool>(), .blink = std::make_shared<CoreBlnk>()},
              {.folder = folder / "",
               .text = "<MASTER><DATAPATH>" + (folder / "") +
                       "</DATAPATH><PROGRAMSUBPATH>Programs/</PROGRAMSUBPATH><VECTORSUBPATH>Vectors/"
                       "</VECTORSUBPATH><SETUPROMNAME>rom.xml</SETUPROMNAME><PRESETSUBPATH>./"
                       "</PRESETSUBPATH><DYNAMICRATECONVERSION>1</DYNAMICRATECONVERSION><FASTBOOT>1"
                       "</FASTBOOT><OTIMED>3</OTIMED><DSPBUFFER>64</DSPBUFFER><WORKBUFFER>1024</WORKBUFFER>"
                       "<FORCEOFFSET>0.0</FORCEOFFSET><FADEINBYPASS>1000</FADEINBYPASS><FADEOUTBYPASS>1000"
                       "</FADEOUTBYPASS></MASTER>"})
    {
        irate(rate);
        EXPECT_TRUE(boots(true).succeeded);
    }

    // As the panel does it.
    void run(const char* command, const std::map<const char*, CoreAnsx>& variables = {})
    {
        setbv(Property::clearVariables);
        const auto set = [this](const char* name, const CoreAnsx& value) {
            setbs(Property::variable, name);
            setbs(Property::variableValue, value);
        };
        for (const auto& [name, value] : variables)
            set(name, value);
        set("NEXTSTEP", command);
        while (!getbb(Property::runStep)) {
        }
    }

    struct Place {
        int slot;
        std::string program;
    };
    Place place() { return {loaded.slot, programOf(getbs(Property::slotFile, At(loaded.slot)))}; }
    Place place(unsigned number)    // of those in the memory
    {
        std::vector<Place> places;
        for (int slot = 0; slot < sources.library->getdm(); ++slot)
            if (const CoreAnsx file = getbs(Property::slotFile, At(slot)); file != "")
                places.push_back({slot, programOf(file)});
        return places[number % places.size()];
    }
    std::string programIn(int slot) { return programOf(getbs(Property::slotFile, At(slot))); }
    int presets() const { return sources.presetCount; }
    std::string presetFile(int preset) const { return programOf(sources.presets->getpf(preset)); }

    // What shows and sounds of the program that plays. Files have six digits.
    struct Impression {
        CoreAnsx look;
        double level = 0;
        bool operator==(const Impression& other) const
        {
            return look == other.look && std::abs(level - other.level) < 1e-5;
        }
    };
    Impression impression()
    {
        const auto shown = [](const char* what, double value) {
            return CoreAnsx(what) + std::round(value * 1e4) / 1e4;
        };
        const CoreAnsx look =
            getbs(Property::programName) + shown(": control ", getbd(Property::position, At(0))) +
            shown(", gain ", getbd(Property::position, At(9))) +
            shown(", LFO ", getbd(Property::lfoFastest, At(0))) + shown(", dry ", getbd(Property::dry)) +
            shown(", feedback ", getbd(Property::feedback));
        const double level = HostStream{*this}.play(HostStream::Samples(4096, 0.1))[0].back();
        if (getbb(Property::bypassed))
            return {look + ", bypassed"};
        return {look + ", level ", level};
    }
};
using Impression = Effect::Impression;

std::string shown(const std::string& text)
{
    return text;
}
std::string shown(const Impression& impression)
{
    return (impression.look + impression.level).str();
}

class Musician {
public:
    struct Deed {
        size_t what;
        unsigned number;    // of all that he could choose there
    };
    using Day = std::vector<Deed>;

    static Day someDay(unsigned seed, int length);
    static std::string surprise(const Day& day);    // the first that isn't as he expects; empty without one
    static std::string story(Day day);              // the shortest way to a surprise

private:
    static const std::pair<const char*, void (*)(Musician& he, unsigned number)> deeds[];

    Musician();
    template <class Value>
    void expect(const std::string& what, const Value& found, const Value& expected);
    void hears(const std::string& program);
    template <class Change>
    void changes(Change change);

    void save();
    void saveAs();
    void overwrite(int slot);
    void remove(int slot);
    void saveSession();
    void undo(unsigned number);

    // What he remembers of a program
    struct Program {
        Impression made;         // as he has left it
        Impression inFile;       // as he has saved it, or found it at first
        bool touched = false;    // or only listened to
    };
    using Programs = std::map<std::string, Program>;
    struct State {
        CoreAnsx text;
        std::string plays;
        Programs programs;
    };

    std::map<std::string, std::string> readFiles() const;

    TemporaryFolder folder;
    int rate = 44100;
    std::optional<Effect> effect;
    Programs programs;
    Impression arrived;    // as the program was when it came
    std::vector<State> states;
    std::map<std::string, std::string> files;
    std::string surprised;
};

const std::pair<const char*, void (*)(Musician&, unsigned)> Musician::deeds[] = {
    {"chooses a program",
     [](Musician& he, unsigned number) {
         const auto [slot, program] = he.effect->place(number);
         he.effect->run("READPROGRAM", {{"NEWPROGRAM", slot}});
         he.hears(program);
     }},
    {"chooses one by MIDI",
     [](Musician& he, unsigned number) {
         const auto [slot, program] = he.effect->place(number);
         he.effect->run("READPROGRAM", {{"NEWPROGRAM", slot}, {"MIDICHANNEL", 1}});
         he.hears(program);
     }},
    {"chooses one in the host's menu",
     [](Musician& he, unsigned number) {
         const int preset = static_cast<int>(number) % he.effect->presets();
         const std::string program = he.effect->presetFile(preset);
         he.effect->setck(he.effect->getbs(Property::presetState, At(preset)), false);
         he.hears(program);
     }},
    {"has another client choose one",
     [](Musician& he, unsigned number) {
         const auto [slot, program] = he.effect->place(number);
         he.effect->setbi(Property::loadProgram, slot);
         he.hears(program);
     }},
    {"goes on to the next one",
     [](Musician& he, unsigned) {
         const std::string before = he.effect->place().program;
         he.effect->run("READPROGRAMSKIPINIT", {{"NEWPROGRAM", "next"}});
         if (const std::string program = he.effect->place().program; program != before)
             he.hears(program);
     }},
    {"moves a control",
     [](Musician& he, unsigned number) {
         he.changes([=](Effect& effect) { effect.setbd(Property::position, number % 100 / 100.0, At(0)); });
     }},
    {"moves the gain",
     [](Musician& he, unsigned number) {
         he.changes([=](Effect& effect) { effect.setbd(Property::position, number % 100 / 100.0, At(9)); });
     }},
    {"sets an LFO",
     [](Musician& he, unsigned number) {
         he.changes([=](Effect& effect) { effect.setbd(Property::setLfoFastest, number % 20 + 1, At(0)); });
     }},
    {"adds the dry sound",
     [](Musician& he, unsigned number) {
         he.changes([=](Effect& effect) { effect.setbd(Property::dry, number % 10 / 10.0); });
     }},
    {"feeds it back",
     [](Musician& he, unsigned number) {
         he.changes([=](Effect& effect) { effect.setbd(Property::feedback, number % 5 / 10.0); });
     }},
    {"renames the program",
     [](Musician& he, unsigned number) {
         const char* names[] = {"Hall", "Plate", "Mine", "Cabinet"};
         he.changes([name = names[number % 4]](Effect& effect) {
             effect.setbs(Property::programName, name);
             effect.setbs(Property::slotName, name, At(effect.place().slot));
         });
     }},
    {"presses BYPASS",
     [](Musician& he, unsigned) {
         he.changes(
             [](Effect& effect) { effect.setbb(Property::bypassed, !effect.getbb(Property::bypassed)); });
     }},
    {"presses SAVE", [](Musician& he, unsigned) { he.save(); }},
    {"presses SAVEAS", [](Musician& he, unsigned) { he.saveAs(); }},
    {"presses OVWRTE", [](Musician& he, unsigned number) { he.overwrite(static_cast<int>(number) % 8 + 1); }},
    {"presses DELETE", [](Musician& he, unsigned number) { he.remove(he.effect->place(number).slot); }},
    {"saves the session", [](Musician& he, unsigned) { he.saveSession(); }},
    {"undoes", [](Musician& he, unsigned number) { he.undo(number); }},
    {"changes the rate",
     [](Musician& he, unsigned number) {
         constexpr int rates[] = {44100, 48000, 96000};
         he.effect->setbi(Property::modelRate, he.rate = rates[number % 3]);
         if (he.effect->getbb(Property::needsRate))
             he.effect->run("DYNAMICRELOAD");
         const std::string program = he.effect->place().program;
         he.expect(program, he.effect->impression(), he.programs[program].made);
     }},
    {"reopens the session",
     [](Musician& he, unsigned) {
         he.states.clear();
         he.saveSession();
         he.effect.emplace(he.folder, he.rate);
         he.effect->setck(he.states.back().text, false);
         he.hears(he.states.back().plays);
     }},
};

Musician::Musician()
{
    static const Studio studio;
    std::filesystem::copy(studio.folder.path, folder.path, std::filesystem::copy_options::recursive);
    effect.emplace(folder, rate);
    for (unsigned number = 0; number < 5; ++number) {
        const auto [slot, program] = effect->place(number);
        effect->setbi(Property::loadProgram, slot);
        programs[program].made = programs[program].inFile = effect->impression();
    }
    effect.emplace(folder, rate);
    files = readFiles();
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

// It has come as he has left it.
void Musician::hears(const std::string& program)
{
    expect("What plays", effect->place().program, program);
    arrived = effect->impression();
    expect(program, arrived, programs[program].made);
}

template <class Change>
void Musician::changes(Change change)
{
    change(*effect);
    Program& program = programs[effect->place().program];
    program.made = effect->impression();
    program.touched = true;
}

void Musician::save()
{
    const std::string program = effect->place().program;
    effect->run("SAVEPROGRAM");
    arrived = programs[program].inFile = programs[program].made;
    files[program] = readFiles()[program];
}

// The program of before is as it was when it came.
void Musician::saveAs()
{
    const std::string before = effect->place().program;
    effect->run("VERSIONING", {{"VERSIONINGNAME", effect->getbs(Property::newProgramFile)}});
    const std::string program = effect->place().program;
    expect<std::string>("The file", files.contains(program) ? "an old one" : "a new one", "a new one");
    const Impression made = std::exchange(programs[before].made, arrived);
    arrived = programs[program].made = programs[program].inFile = made;
    files[program] = readFiles()[program];
}

// Puts the program into another place. What was there comes back with the next start, as its file says.
void Musician::overwrite(int slot)
{
    const auto [from, program] = effect->place();
    if (from == 0 || from == slot)
        return;
    if (const std::string there = effect->programIn(slot); there != "")
        programs[there].made = programs[there].inFile;
    effect->setbi(Property::program, slot);
    effect->run("OVERWRITEMEMORYLOC", {{"OLDPROGRAM", from}, {"NEWPROGRAM", slot}});
    expect("What plays", effect->place().program, program);
}

void Musician::remove(int slot)
{
    const std::string program = effect->programIn(slot);
    const int next = effect->getbi(Property::nextSlot, At(slot + 1, 1));
    if (slot == 0 || next == slot)
        return;
    programs[program].made = programs[program].inFile;
    if (slot != effect->place().slot) {
        effect->run("DELETEMEMORYLOC", {{"PROG", slot}});
    } else {
        effect->run("REPLACEMEMORYLOC", {{"OLDPROGRAM", slot}, {"NEWPROGRAM", next}});
        hears(effect->place().program);
    }
}

// It holds the program that plays and what he has made of others, but none that he has only listened to.
void Musician::saveSession()
{
    const std::string plays = effect->place().program;
    states.push_back({effect->getck(false), plays, programs});
    const CoreAnsx session = states.back().text.UpperCase();
    for (const auto& [program, known] : programs) {
        const bool held = session.AnsiPos("<ORIGINALFILENAME> " + program + ".XML") > 0;
        if (program != plays && (held ? !known.touched : known.made != known.inFile))
            expect<std::string>("The session", (held ? "with " : "without ") + program,
                                (held ? "without " : "with ") + program);
    }
}

// An older state comes back, with all that it holds.
void Musician::undo(unsigned number)
{
    if (states.empty())
        return;
    const State& state = states[number % states.size()];
    effect->setck(state.text, false);
    for (const auto& [program, then] : state.programs)
        if (program == state.plays || then.made != then.inFile)
            programs[program].made = then.made;
    hears(state.plays);
}

Musician::Day Musician::someDay(unsigned seed, int length)
{
    std::mt19937 random(seed);
    Day day;
    for (int i = 0; i < length; ++i) {
        const size_t what = random() % std::size(deeds);
        day.push_back({what, static_cast<unsigned>(random() % 1000)});
    }
    return day;
}

std::string Musician::surprise(const Day& day)
{
    Musician he;
    for (const auto& [what, number] : day) {
        if (he.surprised != "")
            break;
        deeds[what].second(he, number);
        for (const auto& [program, content] : he.readFiles())
            he.expect("The file of " + program, content, he.files[program]);
    }
    return he.surprised;
}

std::string Musician::story(Day day)
{
    for (size_t i = 0; i < day.size();) {
        Day shorter = day;
        shorter.erase(shorter.begin() + static_cast<long>(i));
        if (surprise(shorter) == "") {
            ++i;
        } else {
            day.swap(shorter);
            i = 0;
        }
    }
    std::string text;
    for (const auto& [what, number] : day)
        text += std::string("He ") + deeds[what].first + " (" + std::to_string(number) + ").\n";
    return text + surprise(day);
}
}

// Other days: --gtest_shuffle --gtest_repeat=100
TEST(Musician, findsEverythingAsHeHasLeftIt)
{
    const unsigned first =
        GTEST_FLAG_GET(shuffle) ? testing::UnitTest::GetInstance()->random_seed() * 100 : 0;
    for (unsigned seed = first; seed < first + 30; ++seed) {
        const Musician::Day day = Musician::someDay(seed, 30);
        if (Musician::surprise(day) != "") {
            ADD_FAILURE() << "Seed " << seed << "\n" << Musician::story(day);
            break;
        }
    }
}
