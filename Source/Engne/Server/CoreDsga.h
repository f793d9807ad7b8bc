#pragma once

#include "CoreDfsm.h"
#include "CoreOriv.h"
#include "CoreScmg.h"
#include "EngineLink.h"
#include "ServerContainer.h"

// The registry that all connections of a server share. It holds numbered instances, links to other servers,
// and code modules (CoreScmg). Some instances have a channel that can be soloed, muted and bypassed. Any
// thread may call the registry.
//
// Instances and channels change under the lock `records`. Engines are called without that lock, as a call may
// wait until a program is loaded. The lock `telling` keeps the calls that change engines in order. Requests
// for a missing instance or channel get a default value.
class CoreDsga : public CoreScmg {
public:
    enum iCsgatypes { plain = 0, withChannel = 2, noChannel = 3 };

    struct CoreChlc {    // a channel
        bool inUse = false;
        int instance = -1;      // number of the channel's instance
        bool active = false;    // whether the connection that activated the channel still uses the instance
        bool solo = false;
        bool mute = false;
        bool muted = false;    // whether `mute`, or the solo of another channel, silences this channel
        bool bypass = false;
        int type = noChannel;
        CoreAnsx name = "0";
        CoreAnsx group = "A";
    };

    CoreDsga(CoreSptr<CorePool> pool, const CoreAnsx& moduleKeys);
    ~CoreDsga();

    // Instances and their references. crtit adds an instance, and returns its number. When the last reference
    // to an instance is released, the instance is destroyed on another thread. Its number isn't used again.
    int crtit(CoreSptr<ServedInstance> instance, int references, int type, int position,
              const CoreAnsx& name);
    struct Binding {
        CoreSptr<CoreDdst> engine;    // null if there is no engine; then no reference is added
        bool first = false;           // true for an instance's first reference, if the instance has a channel
    };
    Binding setpr(int number);    // adds a reference for a client, and returns the engine
    void addrf(int number);       // adds a reference
    // Releases a reference. `deactivate` makes the instance's channel inactive, `release` frees the channel.
    void ustpr(int number, bool deactivate, bool release);
    void subrf(int number) { ustpr(number, false, false); }
    void dropUnbound(int number);                  // destroys an instance, unless it has references
    CoreSptr<ServedInstance> getnb(int number);    // returns the instance, or null

    // Totals
    int getic();             // returns the number of instances, including destroyed ones
    int getpf(int which);    // returns the engines' load in per cent; `which`: 0 for the CPU, 1 for the GPU
    int getma();             // returns the engines' memory in bytes
    int getcs();             // returns the number of channel positions, including free ones
    // Returns a number that grows with each change of instances or channels, so that clients notice changes.
    int getts() const { return changes; }

    // Channels, by position
    CoreChlc getel(int position);         // returns the channel if it is active, or else a default one
    bool setso(int position, bool on);    // solos a channel
    bool setmu(int position, bool on);    // mutes a channel
    bool setby(int position, bool on);    // bypasses a channel
    // If `loaded` is true, returns whether the channel's engine has loaded a program, else whether it has
    // restored its state.
    bool getbo(int position, bool loaded);
    double getlf(int position);    // returns the age of a channel's engine in seconds; -1: no engine
    // Moves an instance to `position`. If another instance is there, the two swap positions. `notify`:
    // whether engines that have had a client receive their new positions. If `position` is negative, nothing
    // moves, and the engine receives its current position.
    void setel(int number, int position, bool notify);

    // Instances, by number
    int getme(int number);         // returns the position stored in the engine; -2: no engine, or not booted
    CoreAnsx getmn(int number);    // returns the engine's name
    void setmn(int number, const CoreAnsx& name);
    CoreAnsx getmg(int number);    // returns the engine's group
    void setmg(int number, const CoreAnsx& group);

    // The console, the transport and the directory of servers. Attached objects must be thread-safe, and
    // exist until they are replaced.
    void setog(CoreOriv* attached) { console = attached ? attached : &noConsole; }
    void setoa(CoreOrav* attached) { transport = attached ? attached : &noTransport; }
    void setdr(CoreDrnv* attached) { directory = attached ? attached : &noDirectory; }
    CoreOriv& getog() { return *console; }
    CoreOrav& getoa() { return *transport; }
    CoreDrnv& getdr() { return *directory; }
    // Returns the transport's value for a key, or the console's if the transport has none.
    int o3gvk(const CoreOriv::CoreVclc& place, int key);
    bool o3dps(int index, int action);    // carries out an action of the transport or the console
    bool isadn();                         // returns whether the next server (CoreDrnv::getdn) can be reached

    // Links to other servers, by name. setrg makes a link, unless one to the same address still works. ustrn
    // ends a link.
    bool setrg(const CoreAnsx& name, const CoreAnsx& address, int port);
    bool ustrn(const CoreAnsx& name);
    void dropLinks();                    // ends all links, also those that wait for an answer
    bool brddr(const CoreAnsx& text);    // sends a directory of servers to all linked servers
    int getrc();                         // returns the number of links

private:
    struct CoreIslc {    // an instance; stays when the instance has been destroyed
        CoreSptr<ServedInstance> instance;
        bool bound = false;    // whether the instance has ever had a client
        int references = 0;
        int position = -1;
    };
    struct RINGLOC {    // another server
        CoreAnsx address;
        int port = 0;
        CoreSptr<EngineLink> link;
    };
    // A property to set in an engine, after the lock `records` is released.
    struct Order {
        CoreSptr<CoreDdst> engine;
        int id;
        bool value;
    };
    using Orders = std::vector<Order>;

    // The caller must lock `records` for the operations from recordOf to setsm.
    CoreIslc* recordOf(int number);
    CoreChlc* channelAt(int position);
    CoreSptr<CoreDdst> engineOf(int number);
    void leaveChannel(CoreIslc& record, Orders& orders);
    void setsm(const CoreAnsx& group, Orders& orders);    // updates `muted` in the channels of a group
    void tell(const Orders& orders);                      // writes the properties to the engines
    template <class Change>
    void change(Change change);    // runs `change` with `records` locked, then carries out its orders
    // The operations below lock `records` themselves.
    CoreSptr<CoreDdst> engineAt(int number);
    CoreSptr<CoreDdst> engineOfChannel(int position);
    std::vector<CoreSptr<CoreDdst>> boundEngines();

    const CoreSptr<CorePool> pool;
    CoreSmph telling;    // keeps changes to engines in order; locked before `records`
    CoreSmph records;
    std::vector<CoreIslc> instances;
    std::vector<CoreChlc> channels;
    std::vector<int> positions;    // index in `channels` for each position; -1: no channel
    std::atomic<int> changes = 0;

    CoreSmph ringLock;    // guards `ring`; never held during requests to other servers
    std::map<CoreAnsx, RINGLOC> ring;

    CoreOriv noConsole;
    CoreOrav noTransport;
    CoreDrnv noDirectory;
    std::atomic<CoreOriv*> console = &noConsole;
    std::atomic<CoreOrav*> transport = &noTransport;
    std::atomic<CoreDrnv*> directory = &noDirectory;

    CoreDfsm<ServedInstance> leaving;
};
