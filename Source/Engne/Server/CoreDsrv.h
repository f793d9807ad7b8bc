#pragma once

#include "CoreDsga.h"
#include "CorePtlc.h"
#include "CoreTthh.h"
#include "PeerList.h"

#include <map>

// Settings that all connections of a server share. They are set before the first connection starts.
struct ServedSetup {
    CoreAnsx version;
    CoreAnsx file;                         // path of the default setup, for clients whose setup can't be used
    std::map<CoreAnsx, CoreAnsx> files;    // paths of the server's setups, by name (getky)
    PeerList modulePeers;                  // clients that may use code modules
    ServerContainer::MakeInstance makeInstance;

    static CoreAnsx getky(const CoreAnsx& name);    // returns a setup's name in capitals, without extension
};

// One connection to a client, with a thread that answers the client's requests in turn (Requests.cpp). A
// client has three connections to its instance (EngineLink).
class CoreDsrv : public CoreTthh {
public:
    CoreDsrv(CoreSptr<CorePool> pool, std::unique_ptr<CoreSckt> socket, CoreSptr<CoreDsga> registry,
             const ServedSetup& setup);
    ~CoreDsrv() override;
    bool isalv() const { return alive; }

private:
    friend struct ServerRequests;    // the table of requests
    struct Request;
    static const Request* find(short code);
    void serve(const Request& request);

    void Execute() override;
    bool messg();                     // serves one request; returns false after the last one
    void bind();                      // binds the connection to an instance
    bool enlist(bool withConsole);    // makes an instance for the client
    void release();

    bool comesFromHere() const;    // returns whether the client runs on this machine
    bool mayUseModules() const;

    CorePtlc channel;
    CoreSptr<CoreDsga> registry;
    const ServedSetup& setup;
    CoreSptr<CoreDdst> engine;    // engine of the instance to which the connection is bound
    int number = -1;              // number of that instance; -1: not bound
    bool wasFirst = false;    // whether this connection was the instance's first, and activated its CoreChlc
    int enlisted = -1;        // number of the instance that this connection has made, or -1
    bool urgent = false;      // whether audio blocks have arrived, so the thread has a higher priority
    std::atomic<bool> alive = true;
};
