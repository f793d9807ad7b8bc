#pragma once

#include "CoreDfsm.h"
#include "CoreOriv.h"
#include "CoreScmg.h"
#include "EngineLink.h"
#include "ServerContainer.h"

// The registry that all connections of a server share: instances in numbered slots, channels with solo and
// mute for some of them, links to other servers, and code modules (CoreScmg). Any thread may call it.
//
// Slots and channels change under the lock `records`. Engines are called without that lock, as a call can
// take as long as a program loads; `telling` keeps changes of engines in order. Requests for a missing slot
// or channel get a default value.
class CoreDsga : public CoreScmg {
public:
    enum iCsgatypes { plain = 0, withChannel = 2, noChannel = 3 };

    struct CoreChlc {    // a channel
        bool inUse = false;
        int slot = -1;          // slot of the channel's instance; unique, as slots aren't reused
        bool active = false;    // a client is bound to the instance
        bool solo = false;
        bool mute = false;
        bool muted = false;    // silenced by `mute`, or because another channel of the group is soloed
        bool bypass = false;
        int type = noChannel;
        CoreAnsx name = "0";
        CoreAnsx group = "A";
    };

    CoreDsga(CoreSptr<CorePool> pool, const CoreAnsx& moduleKeys);
    ~CoreDsga();

    // Slots. crtit puts an instance into a new slot, and returns the slot's number. When the last reference
    // to an instance is released, the instance is destroyed on another thread.
    int crtit(CoreSptr<ServedInstance> instance, int references, int type, int position,
              const CoreAnsx& name);
    struct Binding {
        CoreSptr<CoreDdst> engine;    // null: no such instance, and no reference taken
        bool first = false;           // whether this is the first reference to a slot with a channel
    };
    Binding setpr(int slot);    // takes a reference for a client
    void addrf(int slot);       // adds a reference
    // Releases a reference. `deactivate` makes the slot's channel inactive, `release` frees the channel.
    void ustpr(int slot, bool deactivate, bool release);
    void subrf(int slot) { ustpr(slot, false, false); }
    void dropUnbound(int slot);                  // destroys an instance, unless it has references
    CoreSptr<ServedInstance> getnb(int slot);    // returns the instance, or null

    // Totals
    int getic();             // returns the number of slots, including empty ones
    int getpf(int which);    // returns the engines' load in per cent; `which`: 0 for the CPU, 1 for the GPU
    int getma();             // returns the engines' memory in bytes
    int getcs();             // returns the number of channel positions, including free ones
    // Returns a number that grows with each change of slots or channels, so that clients notice changes.
    int getts() const { return changes; }

    // Channels, by position
    CoreChlc getel(int position);         // returns the channel if it is active, or else a default one
    bool setso(int position, bool on);    // solos a channel
    bool setmu(int position, bool on);    // mutes a channel
    bool setby(int position, bool on);    // bypasses a channel
    // Returns whether the channel's engine has loaded a program or, with `loaded` false, restored its state.
    bool getbo(int position, bool loaded);
    double getlf(int position);    // returns the age of a channel's engine in seconds; -1: no engine
    // Moves an instance to another position, and the instance there to the old position. `notify`: tells both
    // engines. A negative `position` moves nothing, and tells the engine its present position.
    void setel(int slot, int position, bool notify);

    // Instances, by slot
    int getme(int slot);         // returns the channel position that the engine knows; -2: no engine
    CoreAnsx getmn(int slot);    // returns the engine's name
    void setmn(int slot, const CoreAnsx& name);
    CoreAnsx getmg(int slot);    // returns the engine's group
    void setmg(int slot, const CoreAnsx& group);

    // The console, the transport and the directory of servers. Attached objects must be thread-safe, and
    // exist until they are replaced.
    void setog(CoreOriv* attached) { console = attached ? attached : &noConsole; }
    void setoa(CoreOrav* attached) { transport = attached ? attached : &noTransport; }
    void setdr(CoreDrnv* attached) { directory = attached ? attached : &noDirectory; }
    CoreOriv& getog() { return *console; }
    CoreOrav& getoa() { return *transport; }
    CoreDrnv& getdr() { return *directory; }
    int o3gvk(const CoreOriv::CoreVclc& place, int key);    // asks the transport, or else the console
    bool o3dps(int index, int action);    // carries out an action of the transport or the console
    bool isadn();                         // returns whether the next server (CoreDrnv::getdn) can be reached

    // Links to other servers, by name. setrg makes a link, unless the server still answers on an old one;
    // ustrn ends a link.
    bool setrg(const CoreAnsx& name, const CoreAnsx& address, int port);
    bool ustrn(const CoreAnsx& name);
    void dropLinks();                    // ends all links; calls that wait for an answer return
    bool brddr(const CoreAnsx& text);    // sends a directory to all linked servers
    int getrc();                         // returns the number of links

private:
    struct CoreIslc {    // a slot
        CoreSptr<ServedInstance> instance;
        bool bound = false;    // a client has been bound to the slot at some time
        int references = 0;
        int position = -1;
    };
    struct RINGLOC {    // another server
        CoreAnsx address;
        int port = 0;
        CoreSptr<EngineLink> link;
    };
    // A property to set in an engine, after `records` is released.
    struct Order {
        CoreSptr<CoreDdst> engine;
        int id;
        bool value;
    };
    using Orders = std::vector<Order>;

    // The operations from slotAt to setsm are called while `records` is locked.
    CoreIslc* slotAt(int slot);
    CoreChlc* channelAt(int position);
    CoreSptr<CoreDdst> engineOf(int slot);
    void leaveChannel(CoreIslc& slot, Orders& orders);
    void setsm(const CoreAnsx& group, Orders& orders);    // updates `muted` in the channels of a group
    void tell(const Orders& orders);                      // carries out the orders
    template <class Change>
    void change(Change change);    // changes records under the lock, then tells the engines
    // The operations below lock `records` themselves.
    CoreSptr<CoreDdst> engineAt(int slot);
    CoreSptr<CoreDdst> engineOfChannel(int position);
    std::vector<CoreSptr<CoreDdst>> boundEngines();

    const CoreSptr<CorePool> pool;
    CoreSmph telling;    // held while engines are told of changes; taken before `records`
    CoreSmph records;
    std::vector<CoreIslc> slots;
    std::vector<CoreChlc> channels;
    std::vector<int> positions;    // index in `channels` for each position; -1: no channel
    std::atomic<int> changes = 0;

    CoreSmph ringLock;    // never held while another server is asked
    std::map<CoreAnsx, RINGLOC> ring;

    CoreOriv noConsole;
    CoreOrav noTransport;
    CoreDrnv noDirectory;
    std::atomic<CoreOriv*> console = &noConsole;
    std::atomic<CoreOrav*> transport = &noTransport;
    std::atomic<CoreDrnv*> directory = &noDirectory;

    CoreDfsm<ServedInstance> leaving;
};
