#pragma once

#include "../Front/ProxyRig.h"
#include "../Transport/RawPeer.h"
#include "CoreDtsv.h"

#include <fstream>

struct ServerPlace {
    std::string address = "127.0.0.1";    // address, or "." for a local socket
    int port = freePort();
};

// An instance without an effect: its engine alone.
struct BareInstance : ServedInstance {
    BareInstance(CoreSptr<CoreDdst> proxy, std::atomic<int>& living) : proxy(std::move(proxy)), living(living)
    {
        ++living;
    }
    ~BareInstance() override { --living; }
    CoreSptr<CoreDdst> engine() override { return proxy; }
    AEffect* effect() override { return nullptr; }
    bool opened() override { return bool(proxy); }

    const CoreSptr<CoreDdst> proxy;
    std::atomic<int>& living;
};

// A server on this machine. The engines of its instances play the programs in `data`.
struct GainServer {
    explicit GainServer(const std::string& keys = "", const ServerPlace& place = {}) : place(place)
    {
        std::ofstream(data.folder / "Server.xml")
            << "<MASTER><V4SERVERADDRESS>" << place.address << "</V4SERVERADDRESS><V4SERVERPORT>"
            << place.port << "</V4SERVERPORT>" << keys << "</MASTER>";
        server.emplace(data.folder / "", "Server.xml", [this](const CoreAnsx& setup, const InstanceFlags&) {
            lastSetup = std::filesystem::path(setup.str()).filename();
            return std::make_shared<BareInstance>(opens ? proxyOn(data) : nullptr, living);
        });
    }
    CoreDsga& registry() { return *server->getsg(); }

    const ServerPlace place;
    Gains data;
    std::atomic<bool> opens = true;
    std::atomic<int> living = 0;
    std::string lastSetup;    // setup file of the last instance; may be read after the answer to its client
    std::optional<CoreDtsv> server;
};

// A client's link to a server. The client is registered, and bound to an instance.
struct Client : EngineLink {
    explicit Client(const ServerPlace& place)
        : EngineLink(std::make_shared<CorePool>()),
          connected(strte(place.address, place.port, "/nowhere/", "Client.xml", true))
    {
    }
    bool flag(int id, int position)
    {
        const CoreBnst place{position, -1};
        return getbb(id, &place);
    }
    int whole(int id, int position)
    {
        const CoreBnst place{position, -1};
        return getbi(id, &place);
    }

    const bool connected;
};
