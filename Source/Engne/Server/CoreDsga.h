#pragma once

#include "CoreDfsm.h"
#include "CoreOriv.h"
#include "CoreScmg.h"
#include "EngineLink.h"
#include "ServerContainer.h"

// What a server serves: instances in numbered slots, the strip of channels that some of them stand in, the
// links to other servers, and the modules (CoreScmg). All connections share it.
//
// Records change under `records`; engines are called without it, since one may take as long as a program
// loads. `telling` keeps what they are told in order. Questions about what isn't there get a default.
class CoreDsga : public CoreScmg {
public:
    enum iCsgatypes { plain = 0, withChannel = 2, noChannel = 3 };

    struct CoreChlc {    // a channel
        bool inUse = false;
        int slot = -1;          // also its serial number, as slots aren't used again
        bool active = false;    // its client is bound
        bool solo = false;
        bool mute = false;
        bool muted = false;    // in effect: by itself, or as another of its group is soloed
        bool bypass = false;
        int type = noChannel;
        CoreAnsx name = "0";
        CoreAnsx group = "A";
    };

    CoreDsga(CoreSptr<CorePool> pool, const CoreAnsx& moduleKeys);
    ~CoreDsga();

    // Slots. An instance goes with its last reference, on a thread of its own.
    int crtit(CoreSptr<ServedInstance> instance, int references, int type, int position,
              const CoreAnsx& name);
    struct Binding {
        CoreSptr<CoreDdst> engine;    // empty: there is no such instance, and nothing was taken
        bool first = false;           // it took the first reference of a slot with a channel
    };
    Binding setpr(int slot);
    void addrf(int slot);
    void ustpr(int slot, bool deactivate, bool release);
    void subrf(int slot) { ustpr(slot, false, false); }
    void dropUnbound(int slot);    // when nobody has taken a reference to it
    CoreSptr<ServedInstance> getnb(int slot);

    // Sums
    int getic();             // slots that there ever were
    int getpf(int which);    // their load
    int getma();             // their memory
    int getcs();             // positions
    int getts() const { return changes; }

    // Channels, by position
    CoreChlc getel(int position);    // one that is in use and active, or the defaults
    bool setso(int position, bool on);
    bool setmu(int position, bool on);
    bool setby(int position, bool on);
    bool getbo(int position, bool loaded);    // has it loaded a program, or else: is its state restored?
    double getlf(int position);               // the age of its engine in seconds
    void setel(int slot, int position, bool notify);    // moves it; who is there takes its old place

    // Instances, by slot
    int getme(int slot);
    CoreAnsx getmn(int slot);
    void setmn(int slot, const CoreAnsx& name);
    CoreAnsx getmg(int slot);
    void setmg(int slot, const CoreAnsx& group);

    // Console and directory. What is attached outlives its use, and locks for itself.
    void setog(CoreOriv* attached) { console = attached ? attached : &noConsole; }
    void setoa(CoreOrav* attached) { transport = attached ? attached : &noTransport; }
    void setdr(CoreDrnv* attached) { directory = attached ? attached : &noDirectory; }
    CoreOriv& getog() { return *console; }
    CoreOrav& getoa() { return *transport; }
    CoreDrnv& getdr() { return *directory; }
    int o3gvk(const CoreOriv::CoreVclc& place, int key);
    bool o3dps(int index, int action);
    bool isadn();    // can the next server be reached?

    // Links to other servers, by their names in the ring. They need no instance there.
    bool setrg(const CoreAnsx& name, const CoreAnsx& address, int port);    // sees to it that there is one
    bool ustrn(const CoreAnsx& name);
    void dropLinks();    // a call that waits on one returns
    bool brddr(const CoreAnsx& text);
    int getrc();

private:
    struct CoreIslc {    // a slot
        CoreSptr<ServedInstance> instance;
        bool bound = false;    // ever
        int references = 0;
        int position = -1;
    };
    struct RINGLOC {    // another server
        CoreAnsx address;
        int port = 0;
        CoreSptr<EngineLink> link;
    };
    // What an engine is to be told once the records are free.
    struct Order {
        CoreSptr<CoreDdst> engine;
        int id;
        bool value;
    };
    using Orders = std::vector<Order>;

    CoreIslc* slotAt(int slot);    // these need `records`
    CoreChlc* channelAt(int position);
    CoreSptr<CoreDdst> engineOf(int slot);
    void leaveChannel(CoreIslc& slot, Orders& orders);
    void setsm(const CoreAnsx& group, Orders& orders);    // who of the group is muted in effect?
    void tell(const Orders& orders);
    template <class Change>
    void change(Change change);               // changes records, and tells engines what follows
    CoreSptr<CoreDdst> engineAt(int slot);    // these take `records`
    CoreSptr<CoreDdst> engineOfChannel(int position);
    std::vector<CoreSptr<CoreDdst>> boundEngines();

    const CoreSptr<CorePool> pool;
    CoreSmph telling;    // taken before `records`
    CoreSmph records;
    std::vector<CoreIslc> slots;
    std::vector<CoreChlc> channels;
    std::vector<int> positions;    // the channel at each; -1: none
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
