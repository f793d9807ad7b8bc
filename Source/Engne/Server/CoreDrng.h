#pragma once

#include "CoreDdsc.h"
#include "CoreDsga.h"
#include "PeerList.h"

#include <map>
#include <optional>
#include <set>

// A server's directory of all servers that it knows, called the ring. It learns of other servers by their
// broadcasts, and by the directories that servers exchange. The servers are sorted by name, and the registry
// holds links to them. Servers whose addresses aren't trusted are ignored.
//
// A second thread makes the links, as other servers may take long to answer. It also notices when the machine
// gets another address.
class CoreDrng : public CoreTthh, public CoreDrnv {
public:
    struct Setup {
        CoreAnsx hostAddress;       // address by which other machines reach the server
        bool everywhere = false;    // whether the configured address is 0.0.0.0, so hostAddress can change
        int serverPort = 0;
        CoreAnsx broadcastAddress;    // "$1" to "$4" stand for the four numbers of hostAddress
        int discoveryPort = 0;
        CoreAnsx name, suffix;
        int periodMilliseconds = -1;    // time between announcements; -1: no announcements
        // Maximum size of `replicas`, the list of this server and the next ones in the ring. A negative
        // number also switches off discovery.
        int replication = 1;
        CoreAnsx nextAddress;    // address of the server to which clients are redirected
        int nextPort = 0;        // its port; 0: no redirection; below 0: the ring's next server
    };
    CoreDrng(CoreSptr<CoreDsga> registry, const Setup& setup, Doorkeeper& door);
    ~CoreDrng() override;

    CoreAnsx getdr(bool own) override;
    bool setdr(const CoreAnsx& text) override;
    bool brddr() override { return registry->brddr(getdr(false)); }
    bool isdr_() override { return getrc() > 0; }
    int getrc() override { return registry->getrc(); }
    bool getdn(CoreAnsx& address, int& port) override;
    void setdn(const CoreAnsx& address) override;
    void setdn(int port) override;
    void debug() override;

    void setrl(const CoreRdlc& record);    // enters a server into the directory, or updates its record

private:
    struct CoreRglc {    // a server
        CoreRdlc record;
        bool own = false;
        double lastSeen = 0;    // time of the last record, in seconds of the steady clock
        int largestGap = 0;     // longest time between two records, in microseconds
    };
    class Linker : public CoreTthh {
    public:
        explicit Linker(CoreDrng& ring) : CoreTthh(true), ring(ring) {}
        void add(const CoreAnsx& key);
        void end();

    private:
        void Execute() override;

        CoreDrng& ring;
        CoreSmph lock;
        std::set<CoreAnsx> pending;
        CoreTevn wake;
    };

    void Execute() override;
    void renewAddress();
    // Returns the record of the server whose name and suffix are `key`. Returns nothing for an unknown
    // server, and for this server itself.
    std::optional<CoreRdlc> known(const CoreAnsx& key);

    // Except in the constructor, the caller must hold `ringLock` for the operations below.
    CoreAnsx ownKey() const { return setup.name + setup.suffix; }
    CoreAnsx ownEndpoint() const { return setup.hostAddress + ":" + CoreAnsx(setup.serverPort); }
    bool isOwn(const CoreRdlc& record) const;
    bool counts(const CoreRdlc& record) const;
    CoreAnsx broadcastAddress() const;
    const CoreRdlc& enterOwn();
    void takeFreshSuffix();
    static CoreAnsx getns();
    void rebuildReplicas();

    const CoreSptr<CoreDsga> registry;
    Doorkeeper& door;
    CoreSckt socket{CoreSckt::broadcast};

    CoreSmph ringLock;    // guards the members from `setup` to `replicas`
    Setup setup;
    std::set<CoreAnsx> formerEndpoints;      // earlier addresses of this server, which others may still know
    std::map<CoreAnsx, CoreRglc> servers;    // all known servers; the key is name and suffix
    std::vector<CoreAnsx> replicas;          // keys of this server and of the next ones in the ring

    Linker linker{*this};
    std::unique_ptr<CoreDdsc> announcer;
};
