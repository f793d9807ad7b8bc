#pragma once

#include "../../Tests/Front/ProxyRig.h"
#include "../../Tests/Transport/RemoteEngine.h"

// An engine in another process, and a client that is connected to it. The call operator returns the client.
class LinkedEngine {
public:
    explicit LinkedEngine(int programs)
        : data(programs), server([this](const OtherProcess::Ready& ready) { listen(ready); }),
          client(proxyOn(data))
    {
        if (!client->strtc(".", port))
            throw CoreAnsx("no connection");
    }
    const CoreSptr<CoreDdst>& operator()() const { return client; }

private:
    void listen(const OtherProcess::Ready& ready) const
    {
        const auto engine = proxyOn(data);
        CoreSckt listener(CoreSckt::local);
        if (!listener.open_(port) || !listener.bind_() || !listener.listn(50))
            return;
        ready(port);
        for (;;)
            if (CoreSptr<CoreSckt> socket = listener.accpt())
                std::thread([socket, engine] { serve(socket, *engine); }).detach();
    }
    static void serve(const CoreSptr<CoreSckt>& socket, CoreDdst& engine)
    {
        CorePtlc channel(std::make_shared<CorePool>());
        channel.socket = socket;
        if (!socket->mrcve() || !socket->msend())
            return;
        while (channel.header.recve(*socket)) {
            short code = CorePtlc::leave;
            channel.header.getvl(0, code);
            if (code == CorePtlc::leave)
                return;
            CoreDdst::recve(code, &engine, channel);
        }
    }

    const Gains data;
    const int port = 100'000 + ::getpid();
    OtherProcess server;
    const CoreSptr<CoreDdst> client;
};
