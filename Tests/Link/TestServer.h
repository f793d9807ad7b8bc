#pragma once

#include "CorePtlc.h"

#include <atomic>
#include <functional>
#include <gtest/gtest.h>
#include <list>
#include <thread>
#include <unistd.h>

// A server that greets its clients, and calls a function of the test for each of their requests.
class TestServer {
public:
    using Serve = std::function<void(short code, CorePtlc& channel)>;

    explicit TestServer(Serve serve, int kind = CoreSckt::tcp)
        : port(kind == CoreSckt::local ? 100'000 + ::getpid() : 0), serve(std::move(serve)), listener(kind)
    {
        EXPECT_TRUE(listener.open_(port) && listener.bind_() && listener.listn(50));
        if (kind == CoreSckt::tcp)
            port = listener.port();
        accepting = std::thread([this] { acceptAll(); });
    }
    ~TestServer() { end(); }

    void hangUp() { listener.close(); }    // accepts no new clients from then on
    void end()
    {
        hangUp();
        if (accepting.joinable())
            accepting.join();
        for (auto& connection : connections)
            connection.channel.socket->close();
        for (auto& connection : connections)
            if (connection.thread.joinable())
                connection.thread.join();
        if (port >= 100'000)
            ::unlink((CoreSckt::sCsocketunixname + std::to_string(port)).c_str());
    }

    int port;
    std::atomic<int> greeted = 0;

private:
    struct Connection {
        explicit Connection(const CoreSptr<CorePool>& pool) : channel(pool) {}
        CorePtlc channel;
        std::thread thread;
    };

    void acceptAll()
    {
        while (listener.ready())
            if (auto socket = listener.accpt()) {
                Connection& connection = connections.emplace_back(pool);
                connection.channel.socket = std::move(socket);
                connection.thread = std::thread([&] { run(connection.channel); });
            }
    }
    void run(CorePtlc& channel)
    {
        if (!channel.socket->mrcve() || !channel.socket->msend())
            return;
        ++greeted;
        while (channel.header.recve(*channel.socket)) {
            short code = 0;
            channel.header.getvl(0, code);
            if (code == CorePtlc::leave)
                break;
            serve(code, channel);
        }
        channel.socket->close();
    }

    const Serve serve;
    const CoreSptr<CorePool> pool = std::make_shared<CorePool>();
    CoreSckt listener;
    std::list<Connection> connections;
    std::thread accepting;
};
