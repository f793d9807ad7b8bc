#pragma once

#include "CoreTrsp.h"

#include <functional>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

// The messages of a small engine in another process, which halves the samples of blocks and acknowledges
// properties. They have the same shape as the messages of the real engine.
struct EngineMessages {
    EngineMessages()
    {
        using enum CoreTrsp::Type;
        code.addty(shorts);
        for (const short type :
             {ints, bools, shorts, doubles, bools, shorts, shorts, floats, floats, floats, floats})
            block.addty(type);
        for (const short type : {ints, doubles, bools, ints, ints, shorts})
            property.addty(type);
        acknowledgement.addty(ints);
    }
    static constexpr short blockCode = 1000;
    static constexpr short propertyCode = 1004;
    static constexpr int firstSamples = 7;

    CoreSptr<CorePool> pool = std::make_shared<CorePool>();
    CoreTrsp code{pool};
    CoreTrsp block{pool};
    CoreTrsp property{pool};
    CoreTrsp acknowledgement{pool};
};

// Serves one client until the client leaves or a message fails.
inline void serveEngine(CoreSckt& socket)
{
    EngineMessages messages;
    if (!socket.mrcve() || !socket.msend())
        return;
    while (messages.code.recve(socket)) {
        short code = 0;
        messages.code.getvl(0, code);
        if (code == EngineMessages::propertyCode && messages.property.recve(socket)) {
            messages.acknowledgement.setak(socket);
        } else if (code == EngineMessages::blockCode && messages.block.recve(socket)) {
            for (int field : {EngineMessages::firstSamples, EngineMessages::firstSamples + 1}) {
                auto* samples = reinterpret_cast<float*>(messages.block.getrf(field));
                const int count = messages.block.length(field) / int{sizeof(float)};
                std::transform(samples, samples + count, samples, [](float sample) { return sample / 2; });
            }
            socket.lsetb(messages.block.getsz());
            messages.block.sendf(socket);
        } else {
            return;
        }
    }
}

class EngineClient {
public:
    EngineClient(int kind, int port) : socket(kind)
    {
        socket.limits = {5000, 5000, 5000};
        connected = socket.open_(0) && socket.cnnct(port, "127.0.0.1") && socket.msend() && socket.mrcve();
    }

    bool process(float* left, float* right, int frames)
    {
        constexpr int first = EngineMessages::firstSamples;
        messages.code.setvl(0, EngineMessages::blockCode);
        messages.block.setvl(0, frames);
        messages.block.setvl(first, left, frames);
        messages.block.setvl(first + 1, right, frames);
        socket.lsetb(messages.code.getsz() + messages.block.getsz());
        messages.code.send_(socket);
        if (!messages.block.sendf(socket) || !messages.block.recve(socket))
            return false;
        const int bytes = frames * int{sizeof(float)};
        return messages.block.getvl(first, left, bytes) == bytes &&
               messages.block.getvl(first + 1, right, bytes) == bytes;
    }
    void setProperty(double value)    // throws if the engine doesn't acknowledge it
    {
        messages.code.setvl(0, EngineMessages::propertyCode);
        messages.property.setvl(1, value);
        messages.code.send_(socket);
        messages.property.send_(socket);
        messages.acknowledgement.getak(socket, "setbd");
    }

    bool connected;
    CoreSckt socket;
    EngineMessages messages;
};

// Runs `work` in a process of its own, which hands back a number when it is ready.
class OtherProcess {
public:
    using Ready = std::function<void(int)>;

    explicit OtherProcess(const std::function<void(Ready)>& work)
    {
        int ends[2];
        if (::pipe(ends) != 0)
            ::abort();
        id = ::fork();
        if (id == 0) {
            ::prctl(PR_SET_PDEATHSIG, SIGKILL);
            work([&](int number) { std::ignore = ::write(ends[1], &number, sizeof number); });
            ::_exit(0);
        }
        ::close(ends[1]);
        std::ignore = ::read(ends[0], &number, sizeof number);
        ::close(ends[0]);
    }
    ~OtherProcess() { end(); }
    OtherProcess(const OtherProcess&) = delete;

    void end()
    {
        if (id <= 0)
            return;
        ::kill(id, SIGKILL);
        ::waitpid(std::exchange(id, 0), nullptr, 0);
    }

    pid_t id = 0;
    int number = 0;    // the number that the process has handed back
};

// Serves each client on a thread of its own. Hands its port to `ready`.
inline void runEngines(CoreSckt& listener, const OtherProcess::Ready& ready, int port)
{
    if (!listener.open_(port) || !listener.bind_() || !listener.listn(50))
        return;
    ready(port ? port : listener.port());
    for (;;)
        if (CoreSptr<CoreSckt> socket = listener.accpt())
            std::thread([socket] { serveEngine(*socket); }).detach();
}
