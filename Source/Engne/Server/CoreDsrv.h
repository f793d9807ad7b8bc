#pragma once

#include "CoreDsga.h"
#include "CorePtlc.h"
#include "CoreTthh.h"
#include "PeerList.h"

#include <map>

// What the connections of a server have in common. It is set up before the first of them.
struct ServedSetup {
    CoreAnsx version;
    CoreAnsx file;                         // the server's own setup, for clients whose own it doesn't have
    std::map<CoreAnsx, CoreAnsx> files;    // setups that it has, by the keys of their names
    PeerList modulePeers;                  // whose code modules run here
    ServerContainer::MakeInstance makeInstance;

    static CoreAnsx getky(const CoreAnsx& name);
};

// One connection of a client: a thread that answers its requests in turn (Requests.cpp). A client has three,
// which serve one instance: for its blocks, its batches and everything else.
class CoreDsrv : public CoreTthh {
public:
    CoreDsrv(CoreSptr<CorePool> pool, std::unique_ptr<CoreSckt> socket, CoreSptr<CoreDsga> registry,
             const ServedSetup& setup);
    ~CoreDsrv() override;
    bool isalv() const { return alive; }

private:
    friend struct ServerRequests;    // the table of what it answers
    struct Request;
    static const Request* find(short code);
    void serve(const Request& request);

    void Execute() override;
    bool messg();    // serves one request; false when that was the last
    void bind();
    bool enlist(bool withConsole);
    void release();

    bool comesFromHere() const;    // from this machine
    bool mayUseModules() const;

    CorePtlc channel;
    CoreSptr<CoreDsga> registry;
    const ServedSetup& setup;
    CoreSptr<CoreDdst> engine;    // that it is bound to
    int slot = -1;                // where that is
    bool firstOfSlot = false;     // it took the first reference there
    int enlisted = -1;            // the slot that it registered
    bool urgent = false;          // blocks come here
    std::atomic<bool> alive = true;
};
