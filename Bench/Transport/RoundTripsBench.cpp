#include "../../Tests/Transport/RemoteEngine.h"
#include "Latencies.h"
#include "Ratio.h"

#include <fstream>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/un.h>

// Sends stereo blocks of 64 frames to another process and back, while a second connection sets properties.
// For comparison, plain system calls exchange as many bytes.

namespace {

constexpr int frames = 64;
constexpr int roundTrips = 10'000;
constexpr int iterations = 100;

bool exchange(int descriptor, std::vector<char>& bytes, size_t sent, size_t received)
{
    if (sent > 0 && ::send(descriptor, bytes.data(), sent, MSG_NOSIGNAL) != static_cast<ssize_t>(sent))
        return false;
    for (size_t done = 0; done < received;) {
        const ssize_t count = ::recv(descriptor, bytes.data() + done, received - done, 0);
        if (count <= 0)
            return false;
        done += count;
    }
    return true;
}

long residentKilobytes(pid_t process)
{
    long total = 0;
    long resident = 0;
    std::ifstream("/proc/" + std::to_string(process) + "/statm") >> total >> resident;
    return resident * ::getpagesize() / 1024;
}

void RoundTrips(benchmark::State& state, int kind)
{
    const int port = kind == CoreSckt::local ? 100'000 + ::getpid() : 0;
    OtherProcess engine([&](const auto& ready) {
        CoreSckt listener(kind);
        runEngines(listener, ready, port);
    });
    EngineClient audio(kind, engine.number);
    EngineClient control(kind, engine.number);

    // The connection for comparison is of the same kind. The process at its other end answers with as many
    // bytes as the engine.
    EngineMessages sizes;
    sizes.block.resze(EngineMessages::firstSamples, frames);
    sizes.block.resze(EngineMessages::firstSamples + 1, frames);
    const size_t replyBytes = sizes.block.getsz();
    const size_t requestBytes = replyBytes + sizes.code.getsz();
    std::vector<char> bytes(requestBytes);
    int bare[2] = {};
    ::socketpair(AF_UNIX, SOCK_STREAM, 0, bare);
    if (kind == CoreSckt::tcp) {
        const int listener = ::socket(AF_INET, SOCK_STREAM, 0);
        sockaddr_in address = {AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
        socklen_t length = sizeof address;
        auto* generic = reinterpret_cast<sockaddr*>(&address);
        ::bind(listener, generic, length);
        ::listen(listener, 1);
        ::getsockname(listener, generic, &length);
        bare[0] = ::socket(AF_INET, SOCK_STREAM, 0);
        if (::connect(bare[0], generic, length) != 0)
            return state.SkipWithError("no connection");
        bare[1] = ::accept(listener, nullptr, nullptr);
        const int on = 1;
        for (const int end : bare)
            ::setsockopt(end, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    }
    OtherProcess echo([&](const auto& ready) {
        ready(1);
        for (size_t reply = 0; exchange(bare[1], bytes, reply, requestBytes);)
            reply = replyBytes;
    });

    std::atomic<bool> done = false;
    std::thread turningKnobs([&] {
        while (!done)
            control.setProperty(0.5);
    });
    Latencies ours;
    Latencies peers;
    float samples[2][frames] = {};
    long lost = 0;
    long residentAtFirst = 0;
    reportRatio(
        state,
        [&] {
            for (int i = 0; i < roundTrips; ++i)
                ours.measure([&] { lost += !audio.process(samples[0], samples[1], frames); });
            if (residentAtFirst == 0)
                residentAtFirst = residentKilobytes(engine.id);
        },
        [&] {
            for (int i = 0; i < roundTrips; ++i)
                peers.measure([&] { lost += !exchange(bare[0], bytes, requestBytes, replyBytes); });
        });
    done = true;
    turningKnobs.join();

    state.counters["per_second"] = roundTrips / (state.counters["ours_us"] / 1e6);
    state.counters["ours_99.9%_us"] = ours.highest();
    state.counters["peer_99.9%_us"] = peers.highest();
    state.counters["lost"] = static_cast<double>(lost);
    state.counters["grown_kb"] = static_cast<double>(residentKilobytes(engine.id) - residentAtFirst);
    for (const int end : bare)
        ::close(end);
}

}

BENCHMARK_CAPTURE(RoundTrips, tcp, CoreSckt::tcp)->Iterations(iterations)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(RoundTrips, local, CoreSckt::local)->Iterations(iterations)->Unit(benchmark::kMillisecond);
