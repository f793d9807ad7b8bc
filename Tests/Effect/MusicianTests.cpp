#include "HostedInstance.h"
#include "RunCommand.h"
#include "Walk.h"

#include <set>

// A random test (Walk.h) of a musician whose host plays all the time and calls the effect on several threads.
// Some calls take long, and he does something else during them. His last action must win: the program that he
// selected last plays, with the last positions of its controls, and a restored state brings back what was
// saved. A change in one of his two tracks must not affect the other. Programs must have the same slots on
// every machine on which he opens a session.

namespace {

using namespace std::chrono_literals;

// The programs with their slots in the library. The second bank lists two programs of the first bank again.
constexpr struct {
    int slot;
    const char* name;
    int factor;
} programs[] = {{0, "Gain 1", 1}, {1, "Gain 2", 2},   {2, "Gain 3", 3},
                {3, "Long", 4},   {100, "Gain 2", 2}, {101, "Gain 1", 1}};
constexpr int programCount = std::size(programs), secondBank = 4;

// A machine whose library lists the given programs, in this order. "Long" loads slowly.
struct Machine : Gains {
    using Names = std::vector<std::string>;
    explicit Machine(const Names& library) : Gains(3)
    {
        std::vector<double> response(40000);
        for (size_t i = 0; i < response.size(); ++i)
            response[i] = std::exp(-0.02 * double(i)) * 4 / 50;
        wave("Long.wav", response);
        program("Long", "<MIX1>0.5</MIX1><MIX2>0.5</MIX2>" + section(1, "Long.wav"));
        program("Other", "");
        for (const std::string name : {"Gain 1", "Gain 2", "Gain 3", "Long", "Other"})
            if (std::ranges::count(library, name) == 0)
                std::filesystem::remove(folder / ("Programs/" + name + ".xml"));
        list("rom.xml", library);
        list("Encore.xml", {"Gain 2", "Gain 1"});
    }
    void list(const std::string& file, const Names& names) const
    {
        std::string entries;
        for (const std::string& name : names)
            entries += "<PROGRAM><FILENAME>" + name + "</FILENAME></PROGRAM>";
        replaceFile(folder / file, "<SETUP>" + entries + "</SETUP>");
    }
    static constexpr const char* keys =
        "<PRESETSUBPATH>./</PRESETSUBPATH><DYNAMICRATECONVERSION>1</DYNAMICRATECONVERSION>"
        "<MIDICTRMIX1>20</MIDICTRMIX1>";
};

class Track {
public:
    struct State;
    Track(const Machine& home, std::vector<State>& states) : home(&home), states(states) { open(home, ""); }
    ~Track() { over = true; }

    static constexpr int loudness = 9;
    static constexpr std::array controls = {0, 1, loudness};
    static constexpr size_t bypass = controls.size();    // index of the bypass in Places (value 1: bypassed)

    // The positions that each control of a program may have. There are several if the test can't know whether
    // a change has reached the program.
    using Places = std::array<std::set<float>, controls.size() + 1>;
    static void mayBeAt(Places& places, const Places& others)
    {
        for (size_t i = 0; i < places.size(); ++i)
            places[i].insert(others[i].begin(), others[i].end());
    }
    static inline const Places untouched = {{{0.75f}, {0.75f}, {0.5f}, {0}}};
    struct Work {
        Work() { made.fill(untouched); }
        int plays = 0;
        std::array<Places, programCount> made;
        // Programs on which the musician has pressed BYPASS. A state contains them even if he has pressed it
        // twice.
        std::array<bool, programCount> bypassPressed{};
    };
    struct State {
        std::string text;
        Work work;
        bool isFresh() const { return text.starts_with("NOCHUNK"); }
    };

    void open(const Machine& place, const std::string& session, bool onFirst = true);
    void reopen(const Machine& place, bool onFirst);
    void chooseByMidi(unsigned number);
    void chooseInMenu(unsigned number);
    void chooseOnPanel(unsigned number);
    void move(unsigned number, float value);
    void turnController(unsigned number);
    void pressBypass();
    void changeBank(const char* command);
    State save();
    void undo(unsigned number);
    void rest();
    void switchOn(bool on);
    void hearNothing();

    bool has(int program);
    int oneOf(unsigned number);
    void runOnPage(const char* command, const char* library, const char* bank);
    void isChosen(int program);
    void hasArrived();
    Work present() const;
    template <class Call>
    void goOnWhile(Call call, unsigned number);
    template <class Value>
    void expect(const std::string& what, const Value& found, const Value& expected);

    const Machine *const home, *machine = home;
    std::unique_ptr<HostedInstance> host;
    int rate = 48000;
    bool isNew = true;    // true until this instance opens a state with a program
    Work work;
    bool hasCome = true;                                        // false while the program may be loading
    std::array<std::optional<float>, controls.size()> moved;    // positions set while hasCome is false
    std::vector<State>& states;                                 // saved states of all tracks
    std::string surprised;

    std::mutex playing;    // this lock is held for each block
    bool isOn = false;
    std::atomic<double> heard = 0;
    std::atomic<bool> over = false;
    std::jthread audio{[this] {
        while (!over) {
            {
                const std::lock_guard hold(playing);
                if (isOn)
                    heard = host->play(std::vector(256, 0.1)).back();
            }
            std::this_thread::sleep_for(std::chrono::microseconds(100));    // lets others take `playing`
        }
    }};
};

// The model

void Track::isChosen(int program)
{
    // The last changes may not have reached the old program, so its earlier positions stay possible.
    for (size_t i = 0; i < controls.size(); ++i)
        if (const auto place = std::exchange(moved[i], {}))
            work.made[work.plays][i].insert(*place);
    work.plays = program;
    hasCome = false;
}

void Track::hasArrived()
{
    work = present();
    moved = {};
    hasCome = true;
}

Track::Work Track::present() const
{
    Work present = work;
    for (size_t i = 0; i < controls.size(); ++i)
        if (moved[i])
            present.made[work.plays][i] = {*moved[i]};
    return present;
}

template <class Value>
void Track::expect(const std::string& what, const Value& found, const Value& expected)
{
    if (surprised == "" && found != expected)
        surprised =
            what + " is " + testing::PrintToString(found) + " and not " + testing::PrintToString(expected);
}

// Returns whether the machine's library has this program in the slot that `programs` states.
bool Track::has(int program)
{
    const auto& [slot, name, factor] = programs[program];
    return sameName(host->engine().getbs(Property::slotFile, At(slot)), CoreAnsx(name) + ".xml");
}

int Track::oneOf(unsigned number)
{
    const int program = static_cast<int>(number) % programCount;
    return has(program) ? program : 0;
}

// The deeds

void Track::open(const Machine& place, const std::string& session, bool onFirst)
{
    {
        const std::lock_guard hold(playing);
        isOn = false;
    }
    host.reset();
    machine = &place;
    host = std::make_unique<HostedInstance>(place, place.keys, rate, onFirst);
    isNew = session == "" || State{session}.isFresh();
    if (session != "")
        host->open(session);
    const std::lock_guard hold(playing);
    isOn = onFirst;
}

// A fresh instance's state doesn't list the programs, which differ on other machines. So it is only opened on
// the home machine.
void Track::reopen(const Machine& place, bool onFirst)
{
    const State state = save();
    open(state.isFresh() ? *home : place, state.text, onFirst);
}

// Stops the blocks, but leaves the effect on, as some hosts do for a bypass.
void Track::hearNothing()
{
    const std::lock_guard hold(playing);
    isOn = false;
}

void Track::switchOn(bool on)
{
    if (on)
        host->effect->resume();
    {
        const std::lock_guard hold(playing);
        isOn = on;
    }
    if (!on)
        host->effect->suspend();
}

void Track::chooseByMidi(unsigned number)
{
    const int program = oneOf(number), slot = programs[program].slot;
    isChosen(program);
    const std::lock_guard hold(playing);
    host->send({0xb0, 32, static_cast<uint8_t>(slot / 100)});
    host->send({0xc0, static_cast<uint8_t>(slot % 100)});
}

// Chooses a program in the host's menu, which lists the first bank of the machine.
void Track::chooseInMenu(unsigned number)
{
    const int program = oneOf(number % secondBank);
    char name[TextRoom::programName] = "";
    int entry = 1;
    while (host->effect->getProgramNameIndexed(0, entry, name) && name != std::string(programs[program].name))
        ++entry;
    if (name != std::string(programs[program].name))
        return;
    isChosen(program);
    goOnWhile([=, this] { host->effect->setProgram(entry); }, number);
}

void Track::chooseOnPanel(unsigned number)
{
    const int program = oneOf(number);
    const auto& [slot, name, factor] = programs[program];
    PopupItem choice{};
    std::snprintf(choice.text, sizeof choice.text, "%d - %s", slot, name);
    isChosen(program);
    writeRecord(host->effect.get(), PanelProperty::menuChoice, choice);
}

void Track::move(unsigned number, float value)
{
    const size_t control = number % controls.size();
    moved[control] = value;
    if (hasCome)
        hasArrived();
    host->effect->setParameter(controls[control], value);
}

// Sends a MIDI controller within the next block.
void Track::turnController(unsigned number)
{
    const int value = static_cast<int>(number) % 128;
    const std::lock_guard hold(playing);
    if (!isOn)
        return;
    moved[0] = static_cast<float>(value) / 127;
    if (hasCome)
        hasArrived();
    host->send({0xb0, 20, static_cast<uint8_t>(value)}, static_cast<int>(number) % 256);
    heard = host->play(std::vector(256, 0.1)).back();
}

// Presses BYPASS. The button sends a message when it is pressed, and another one when it is released.
void Track::pressBypass()
{
    rest();
    const CoreDspc::CoreMslc button{.kind = CoreDspc::CoreMslc::bypass, .value = 1};
    for (int i = 0; i < 2; ++i)
        host->post(button);
    auto& places = work.made[work.plays][bypass];
    places = {1 - *places.begin()};
    work.bypassPressed[work.plays] = true;
    rest();
}

// Runs a command as the panel's page DISK does: after all requested programs have loaded.
void Track::runOnPage(const char* command, const char* library, const char* bank)
{
    rest();
    const auto hold = host->effect->getct()->setdu();
    runCommand(host->engine(), command, {{"LIBRARY", library}, {"BANK", bank}});
}

// Loads or clears the second bank. Its programs then have the positions from their files, or are gone. If the
// playing program is gone, the musician selects another one.
void Track::changeBank(const char* command)
{
    runOnPage(command, "Encore.xml", "1");
    std::fill(work.made.begin() + secondBank, work.made.end(), untouched);
    if (!has(work.plays))
        chooseByMidi(0);
}

Track::State Track::save()
{
    return {host->save(), present()};
}

// Restores a state: the program that played, and the musician's changes to other programs.
void Track::undo(unsigned number)
{
    if (states.empty())
        return;
    const State state = states[number % states.size()];
    if (state.isFresh() && machine != home)
        return;
    isChosen(state.work.plays);
    if (isNew)    // the first restored state may undo changes of the first program's controls
        mayBeAt(work.made[0], untouched);
    isNew = isNew && state.isFresh();
    for (int program = 0; program < programCount; ++program) {
        const Places& then = state.work.made[program];
        const bool isSure = std::ranges::all_of(then, [](const auto& places) { return places.size() == 1; });
        if (program == state.work.plays || !has(program) || (isSure && then != untouched))
            work.made[program] = then;
        else if (!isSure || state.work.bypassPressed[program])
            mayBeAt(work.made[program], then);
    }
    const size_t before = states.size();
    goOnWhile([=, this] { host->open(state.text); }, number);
    if (states.size() > before)    // the state was saved during the restore, and may lack later changes
        for (int program = 0; program < programCount; ++program)
            mayBeAt(states.back().work.made[program], state.work.made[program]);
}

// Makes a call on its own thread. During the call, the musician may do something else, which `number`
// selects.
template <class Call>
void Track::goOnWhile(Call call, unsigned number)
{
    std::atomic<bool> begun = false;
    std::jthread thread([&] {
        HostedInstance::hasBegun = &begun;
        call();
    });
    while (!begun)
        std::this_thread::yield();
    std::this_thread::sleep_for(std::chrono::microseconds(number % 10 * 100));    // varies the moment
    bool another = false;
    switch (number / 10 % 6) {
    case 1:
        move(number, static_cast<float>(number % 50) / 100);
        break;
    case 2:
        chooseByMidi(number);
        another = true;
        break;
    case 3:
        states.push_back(save());
        break;
    case 4:
        host->setRate(rate = std::array{44100, 48000, 96000}[number % 3]);
        break;
    case 5:
        switchOn(!isOn);
        break;
    }
    thread.join();
    if (!another)
        hasArrived();
}

void Track::rest()
{
    switchOn(true);
    if (!soon([&] { return !host->effect->getct()->asked().anyPending(); }))
        surprised = "A program never comes";
    expect("What plays", host->engine().getbi(Property::program), programs[work.plays].slot);
    hasArrived();
    Places& made = work.made[work.plays];
    for (size_t i = 0; surprised == "" && i < controls.size(); ++i) {
        auto& places = made[i];
        const auto isThere = [&](float place) {
            return std::abs(host->effect->getParameter(controls[i]) - place) < 1e-5 &&
                   std::abs(host->engine().getbd(Property::position, At(controls[i])) - place) < 1e-5;
        };
        std::set<float> found;
        const auto find = [&] {
            std::ranges::copy_if(places, std::inserter(found, found.end()), isThere);
            return !found.empty();
        };
        if (!soon(find))
            expect("Control " + std::to_string(controls[i]) + " of program " + std::to_string(work.plays),
                   {host->effect->getParameter(controls[i])}, places);
        places = found;
    }
    const auto isBypassed = [&] { return host->engine().getbb(Property::bypassed); };
    if (surprised == "" && !soon([&] { return made[bypass].contains(isBypassed()); }))
        expect("The bypass", std::set<float>{float(isBypassed())}, made[bypass]);
    made[bypass] = {float(isBypassed())};
    if (isBypassed())    // a bypass may still use an earlier value of the gain
        return;
    const double expected = 0.1 * programs[work.plays].factor * 2 * *made[2].begin();
    if (surprised == "" && !soon([&] { return std::abs(heard - expected) < 0.001 + 0.05 * expected; }))
        expect("The level", heard.load(), expected);
}

class HostedMusician {
public:
    static const std::vector<Walk<HostedMusician>::Deed> deeds;

    std::string surprise() const { return tracks[0].surprised + tracks[1].surprised; }

private:
    // The musician's own machine, and those of two friends.
    const Machine machines[3]{Machine({"Gain 1", "Gain 2", "Gain 3", "Long"}),
                              Machine({"Gain 1", "Other", "Long", "Gain 3", "Gain 2"}),
                              Machine({"Gain 1", "Long", "Gain 2"})};
    std::vector<Track::State> states;
    Track tracks[2]{{machines[0], states}, {machines[0], states}};
    Track* track = tracks;
};

const std::vector<Walk<HostedMusician>::Deed> HostedMusician::deeds = {
    {"He chooses a program by MIDI",
     [](HostedMusician& he, unsigned number) { he.track->chooseByMidi(number); }},
    {"He chooses one in the host's menu",
     [](HostedMusician& he, unsigned number) { he.track->chooseInMenu(number); }},
    {"He chooses one in the panel's menu",
     [](HostedMusician& he, unsigned number) { he.track->chooseOnPanel(number); }},
    {"He moves a control",
     [](HostedMusician& he, unsigned number) {
         he.track->move(number, static_cast<float>(number % 50) / 100);
     }},
    {"He turns a MIDI controller",
     [](HostedMusician& he, unsigned number) { he.track->turnController(number); }},
    {"He presses BYPASS", [](HostedMusician& he, unsigned) { he.track->pressBypass(); }},
    {"His host writes back what it has read",
     [](HostedMusician& he, unsigned number) {
         he.track->move(
             number, he.track->host->effect->getParameter(Track::controls[number % Track::controls.size()]));
     }},
    {"He saves", [](HostedMusician& he, unsigned) { he.states.push_back(he.track->save()); }},
    {"He undoes", [](HostedMusician& he, unsigned number) { he.track->undo(number); }},
    {"He loads the second bank", [](HostedMusician& he, unsigned) { he.track->changeBank("READSETUP"); }},
    {"He clears the second bank", [](HostedMusician& he, unsigned) { he.track->changeBank("CLEARBANK"); }},
    {"He saves the second bank",
     [](HostedMusician& he, unsigned) { he.track->runOnPage("SAVEBANK", "Encore.xml", "1"); }},
    {"He saves the first bank",
     [](HostedMusician& he, unsigned) { he.track->runOnPage("SAVEBANK", "rom.xml", "+0"); }},
    {"Somebody adds a program's file, or removes it",
     [](HostedMusician& he, unsigned) {
         const std::string file = he.track->machine->folder / "Programs/Guest.xml";
         if (!std::filesystem::remove(file))
             replaceFile(file, "<PROGRAM><NAME>Guest</NAME></PROGRAM>");
     }},
    {"He changes the rate",
     [](HostedMusician& he, unsigned number) {
         he.track->host->setRate(he.track->rate = std::array{44100, 48000, 96000}[number % 3]);
     }},
    {"He switches it off", [](HostedMusician& he, unsigned) { he.track->switchOn(false); }},
    {"His host bypasses it", [](HostedMusician& he, unsigned) { he.track->hearNothing(); }},
    {"He switches it on", [](HostedMusician& he, unsigned) { he.track->switchOn(true); }},
    {"He reopens the session",
     [](HostedMusician& he, unsigned number) { he.track->reopen(*he.track->machine, number % 2 == 0); }},
    {"He opens it on another machine",
     [](HostedMusician& he, unsigned number) { he.track->reopen(he.machines[number % 3], number % 2 == 0); }},
    {"He waits",
     [](HostedMusician&, unsigned number) {
         std::this_thread::sleep_for(std::chrono::milliseconds(number % 20));
     }},
    {"He turns to the other track",
     [](HostedMusician& he, unsigned) { he.track = &he.tracks[he.track == he.tracks]; }},
    {"He listens",
     [](HostedMusician& he, unsigned) {
         for (Track& track : he.tracks)
             track.rest();
     }},
};

}

TEST(MusicianThreads, theLastActionWinsOnEachTrack)
{
    Walk<HostedMusician>(HostedMusician::deeds).go(5, 40);
}
