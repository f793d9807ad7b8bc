#pragma once

#include "../Front/ProxyRig.h"
#include "../Transport/RawPeer.h"
#include "CoreDtsv.h"

#include <fstream>

inline int freePort()
{
    return Listener(CoreSckt::tcp).port;
}

// An instance without an effect: its engine alone.
struct BareInstance : ServedInstance {
    explicit BareInstance(CoreSptr<CoreDdst> proxy) : proxy(std::move(proxy)) {}
    CoreSptr<CoreDdst> engine() override { return proxy; }
    AEffect* effect() override { return nullptr; }
    bool opened() override { return bool(proxy); }

    const CoreSptr<CoreDdst> proxy;
};

// A server on this machine, whose instances play the gains.
struct GainServer {
    explicit GainServer(const std::string& keys = "", int port = freePort()) : port(port)
    {
        std::ofstream(data.folder / "Server.xml")
            << "<MASTER><V4SERVERPORT>" << port << "</V4SERVERPORT>" << keys << "</MASTER>";
        server.emplace(data.folder / "", "Server.xml", [this](const CoreAnsx&, const InstanceFlags&) {
            ++made;
            return opens ? std::make_shared<BareInstance>(proxyOn(data))
                         : std::make_shared<BareInstance>(nullptr);
        });
    }

    Gains data;
    int port;
    std::atomic<bool> opens = true;
    std::atomic<int> made = 0;
    std::optional<CoreDtsv> server;
};

// A client's link, registered and bound.
struct Client : EngineLink {
    explicit Client(const GainServer& server, bool withConsole = true)
        : EngineLink(std::make_shared<CorePool>()),
          connected(strte("127.0.0.1", server.port, "/nowhere/", "Client.xml", withConsole))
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
