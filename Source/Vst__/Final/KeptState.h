#pragma once

#include "CoreSmph.h"
#include "HostValues.h"

#include <map>
#include <mutex>
#include <string>
#include <thread>

// The kept state of an effect: the last state that was read from the engine, or that the host has restored.
// Hosts get this state when they save. If the engine is on a server and is lost, the next engine, which
// replaces it, starts from this state. ProgramRequests.h says what requests are, and how their numbers grow.
//
// Five rules protect the user's work. Each one says what would happen without it:
//
// 1. If the host restores a state while another one is being read from the engine, the restored state is
//    kept. Otherwise, an undo could be lost, as hosts undo by restoring an earlier state: the next engine
//    would start from the state before the undo.
// 2. While a state is being restored, hosts that save get it back unchanged. The engine has only a part of it
//    at that time, so the saved session would lack the rest.
// 3. Threads renew the kept state one after the other. Otherwise, a slow thread could replace a newer state
//    by an older one, which lacks the user's last changes.
// 4. A restored state can leave out settings, which the engine then leaves as they are. So the next engine
//    must first restore the states before it, or it would lack these settings. A state that was read from the
//    engine has all settings, so earlier ones are deleted.
// 5. HostValues marks a value as saved only when the kept state has it. Otherwise, the next engine would get
//    the value neither from HostValues nor from the kept state, and the user's last move would be lost.
//
// Any thread may call these operations, but the audio thread only in an offline render, as they allocate
// memory and take locks. Only the constructor of Renewal can wait for long.
class KeptState {
public:
    // Settings by which isDue finds out whether the engine's state has changed.
    struct Settings {
        std::vector<int> programs;    // program of each chain
        std::array<float, HostValues::parameters> values{};
        // MIDI assignments of the first controls of each chain, as type and number. No state contains them,
        // so the next engine gets them from here.
        std::vector<std::pair<int, int>> midi;
        bool panelOpen = false;    // if true, the state is always treated as changed
        bool operator==(const Settings&) const = default;
    };
    struct Content {    // all that the next engine needs
        // States to restore one after the other (rule 4). The last one is the kept state. It is empty if no
        // state has been read or restored yet.
        std::vector<std::string> states = std::vector<std::string>(1);
        RequestNumber lastRequest = RequestNumber::start;    // last request that the kept state contains
        Settings settings;                                   // settings of the last call of `note`
    };

    // Returns the kept state, for the host. The text stays valid until the same thread calls this again.
    std::string& state();
    Content copy() const;
    void continueFrom(Content other);    // copies the content of another effect
    // Must be called for a new CoreCtrl, which counts its requests from `start` again. Otherwise, the kept
    // state would seem to contain its first requests, and the next engine would lack them.
    void countAnew();

    // Scope guard: exists while a state is being restored in the engine. The constructor keeps this state.
    // `request` is its number. `onServer`: whether the engine is on a server, and can be lost. Then the
    // earlier states are kept, too (rule 4).
    class Restoring {
    public:
        Restoring(KeptState& kept, const std::string& state, RequestNumber request, bool onServer);
        ~Restoring();
        Restoring(const Restoring&) = delete;

    private:
        KeptState& kept;
    };

    // What the kept state may lack while the engine is lost, as no newer state can be read: a copy of
    // HostValues, and the last request at the time of the copy.
    struct News {
        HostValues::Copies values;
        RequestNumber lastRequest;
        bool operator==(const News&) const = default;
    };

    // Scope guard: exists while a thread renews the kept state. The constructor waits until no other thread
    // does that (rule 3). CoreCtrl.h says which locks must be taken before, and not during a Renewal.
    class Renewal {
    public:
        Renewal(KeptState& kept, HostValues& values) : kept(kept), values(values), turn(kept.renewing) {}

        // To keep the engine's state, call beginReading, read the state, and call `keep`. beginReading
        // returns false if a state is being restored. `keep` returns false, and changes nothing, if `state`
        // is empty, or if the host has restored another one since beginReading. `lastRequest` must be read
        // before the state: a program that is chosen in between may not be in the state, and must not count
        // as saved.
        bool beginReading();
        bool keep(std::string state, RequestNumber lastRequest);

        // If the engine is lost, call baseFor, restore the result in a temporary engine, apply the news
        // there, and call `add` with the state of that engine. baseFor returns nothing if the kept state has
        // the news already, or if a state is being restored. `add` changes nothing if the host has restored
        // another state since baseFor. The news must be copied during the Renewal, or older news could
        // replace newer ones. `add` marks no value as saved, so that the next engine also gets the values
        // from HostValues: the temporary engine may lack a program that needs the server.
        std::optional<Content> baseFor(const News& news);
        void add(std::string state, const News& news);

    private:
        KeptState& kept;
        HostValues& values;
        const std::lock_guard<CoreSmph> turn;
        HostValues::Copies before;    // values at the time of beginReading
        long restores = 0;            // `kept.restores` at the time of beginReading or baseFor
    };

    // For the controller's thread. It calls isDue regularly, which returns whether the engine's state has to
    // be read again: the settings have changed since `note`, and no control is being moved. It calls `note`
    // only after it has kept a state with these settings, or their change would never be kept.
    bool isDue(const Settings& now);
    void note(Settings now);

private:
    CoreSmph renewing;        // held by a Renewal
    mutable CoreSmph lock;    // guards all members below; while it is held, no other lock may be taken
    Content content;
    std::optional<News> added;    // news that `add` has added to the kept state
    int restoring = 0;            // number of states that are being restored
    long restores = 0;            // grows with each restored state, so that a Renewal notices it (rule 1)
    Settings seen;                // settings of the last call of isDue
    std::map<std::thread::id, std::string> answers;    // what `state` has returned to each thread
};
