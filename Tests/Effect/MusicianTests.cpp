#include "HostedInstance.h"
#include "Walk.h"

#include <set>

// A musician in his host, which calls the effect on several threads: it plays all the time, and what takes
// long goes on while he does something else. Whoever spoke last is heard: the program that was chosen last
// plays, each of its controls is where it was put last, and a state brings back what there was. He has two
// tracks: what he does in one leaves the other as it is.

namespace {

using namespace std::chrono_literals;

// The last one takes its time to load, and has to come anew at another rate.
struct Songs : Gains {
    static constexpr int count = 4;
    Songs() : Gains(count - 1)
    {
        std::vector<double> response(40000);
        for (size_t i = 0; i < response.size(); ++i)
            response[i] = std::exp(-0.02 * double(i)) * count / 50;
        wave("Long.wav", response);
        program("Long", "<MIX1>0.5</MIX1><MIX2>0.5</MIX2>" + section(1, "Long.wav"));
    }
    static constexpr const char* keys =
        "<PRESETSUBPATH>./</PRESETSUBPATH><DYNAMICRATECONVERSION>1</DYNAMICRATECONVERSION>";
};

class Track {
public:
    struct State;
    Track(std::vector<State>& states) : states(states) { open(""); }
    ~Track() { over = true; }

    static constexpr int programs = Songs::count;
    static constexpr int loudness = 9;
    static constexpr std::array controls = {0, 1, loudness};

    // Where controls may be. That is more than one place after a program was replaced before it came.
    using Places = std::array<std::set<float>, controls.size()>;
    static inline const Places untouched = {{{0.75f}, {0.75f}, {0.5f}}};
    struct Work {
        int plays = 0;
        std::array<Places, programs> made{untouched, untouched, untouched, untouched};
    };
    struct State {
        std::string text;
        Work work;
    };

    void open(const std::string& session, bool onFirst = true);
    void chooseByMidi(int program);
    void chooseInMenu(unsigned number);
    void move(unsigned number, float value);
    State save();
    void undo(unsigned number);
    void rest();
    void switchOn(bool on);

    void isChosen(int program);
    void hasArrived();
    Work present() const;
    template <class Call>
    void goOnWhile(Call call, unsigned number);
    template <class Value>
    void expect(const std::string& what, const Value& found, const Value& expected);

    std::unique_ptr<HostedInstance> host;
    int rate = 48000;
    Work work;
    bool hasCome = true;                                        // the program, for sure
    std::array<std::optional<float>, controls.size()> moved;    // since it was chosen, if it hasn't
    std::vector<State>& states;                                 // of all tracks
    std::string surprised;

    std::mutex playing;    // held for each block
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
            std::this_thread::sleep_for(std::chrono::microseconds(100));
        }
    }};
};

// What the model says

void Track::isChosen(int program)
{
    for (size_t i = 0; i < controls.size(); ++i)
        if (const auto place = std::exchange(moved[i], {}))    // the one before may never have come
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

// What he does

void Track::open(const std::string& session, bool onFirst)
{
    {
        const std::lock_guard hold(playing);
        isOn = false;
    }
    static const Songs data;
    host.reset();
    host = std::make_unique<HostedInstance>(data, data.keys, rate, onFirst);
    if (session != "")
        host->open(session);
    const std::lock_guard hold(playing);
    isOn = onFirst;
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

void Track::chooseByMidi(int program)
{
    isChosen(program);
    const std::lock_guard hold(playing);
    host->send({0xc0, static_cast<uint8_t>(program)});
}

void Track::chooseInMenu(unsigned number)
{
    const int program = static_cast<int>(number) % programs;
    isChosen(program);
    goOnWhile([=, this] { host->effect->setProgram(1 + program); }, number);
}

void Track::move(unsigned number, float value)
{
    const size_t control = number % controls.size();
    moved[control] = value;
    if (hasCome)
        hasArrived();
    host->effect->setParameter(controls[control], value);
}

Track::State Track::save()
{
    return {host->save(), present()};
}

// All that the state holds comes back: the program that played, and what he had made of others.
void Track::undo(unsigned number)
{
    if (states.empty())
        return;
    const State state = states[number % states.size()];
    isChosen(state.work.plays);
    for (int program = 0; program < programs; ++program) {
        const Places& then = state.work.made[program];
        const bool isSure = std::ranges::all_of(then, [](const auto& places) { return places.size() == 1; });
        if (program == state.work.plays || (isSure && then != untouched))
            work.made[program] = then;
        else if (!isSure)
            for (size_t i = 0; i < controls.size(); ++i)
                work.made[program][i].insert(then[i].begin(), then[i].end());
    }
    const size_t before = states.size();
    goOnWhile([=, this] { host->open(state.text); }, number);
    if (states.size() > before)    // saved as it came, which may lack what he has made of others since
        for (int program = 0; program < programs; ++program)
            for (size_t i = 0; i < controls.size(); ++i) {
                const auto& then = state.work.made[program][i];
                states.back().work.made[program][i].insert(then.begin(), then.end());
            }
}

// What a program brings may take a while.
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
    std::this_thread::sleep_for(std::chrono::microseconds(number % 10 * 100));
    bool another = false;
    switch (number / 10 % 6) {
    case 1:
        move(number, static_cast<float>(number % 50) / 100);
        break;
    case 2:
        chooseByMidi(static_cast<int>(number) % programs);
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
    expect("What plays", host->engine().getbi(Property::program), work.plays);
    hasArrived();
    for (size_t i = 0; surprised == "" && i < controls.size(); ++i) {
        auto& places = work.made[work.plays][i];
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
    const double expected = 0.1 * (work.plays + 1) * 2 * *work.made[work.plays].back().begin();
    if (surprised == "" && !soon([&] { return std::abs(heard - expected) < 0.001 + 0.05 * expected; }))
        expect("The level", heard.load(), expected);
}

class HostedMusician {
public:
    static const std::vector<Walk<HostedMusician>::Deed> deeds;

    std::string surprise() const { return tracks[0].surprised + tracks[1].surprised; }

private:
    std::vector<Track::State> states;
    Track tracks[2]{states, states};
    Track* track = tracks;
};

const std::vector<Walk<HostedMusician>::Deed> HostedMusician::deeds = {
    {"He chooses a program by MIDI",
     [](HostedMusician& he, unsigned number) {
         he.track->chooseByMidi(static_cast<int>(number) % Track::programs);
     }},
    {"He chooses one in the host's menu",
     [](HostedMusician& he, unsigned number) { he.track->chooseInMenu(number); }},
    {"He moves a control",
     [](HostedMusician& he, unsigned number) {
         he.track->move(number, static_cast<float>(number % 50) / 100);
     }},
    {"His host writes back what it has read",
     [](HostedMusician& he, unsigned number) {
         he.track->move(
             number, he.track->host->effect->getParameter(Track::controls[number % Track::controls.size()]));
     }},
    {"He saves", [](HostedMusician& he, unsigned) { he.states.push_back(he.track->save()); }},
    {"He undoes", [](HostedMusician& he, unsigned number) { he.track->undo(number); }},
    {"He changes the rate",
     [](HostedMusician& he, unsigned number) {
         he.track->host->setRate(he.track->rate = std::array{44100, 48000, 96000}[number % 3]);
     }},
    {"He switches it off", [](HostedMusician& he, unsigned) { he.track->switchOn(false); }},
    {"He switches it on", [](HostedMusician& he, unsigned) { he.track->switchOn(true); }},
    {"He reopens the session",
     [](HostedMusician& he, unsigned number) {
         const Track::State state = he.track->save();
         he.track->open(state.text, number % 2 == 0);
     }},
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

TEST(MusicianThreads, heHasTheLastWord)
{
    Walk<HostedMusician>(HostedMusician::deeds).go(5, 40);
}
