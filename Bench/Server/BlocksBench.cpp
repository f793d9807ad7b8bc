#include "../../Tests/Server/ServerRig.h"
#include "../../Tests/Transport/RemoteEngine.h"
#include "Latencies.h"

#include <benchmark/benchmark.h>
#include <pthread.h>

namespace {

constexpr int frames = 64;
constexpr std::chrono::nanoseconds blockTime(1'000'000'000L * frames / 44100);
constexpr int blocks = 5000;

// Sends blocks as a host's audio thread does: each block when it is due, and with the priority that hosts
// use.
void play(Latencies& latencies, auto sendBlock)
{
    const sched_param urgent{.sched_priority = 20};
    pthread_setschedparam(pthread_self(), SCHED_RR, &urgent);
    auto due = std::chrono::steady_clock::now();
    for (int block = 0; block < blocks; ++block) {
        latencies.measure(sendBlock);
        std::this_thread::sleep_until(due += blockTime);
    }
}

// Another process that sends back all that it receives, by plain system calls.
class Echo {
public:
    Echo()
    {
        std::ignore = ::socketpair(AF_UNIX, SOCK_STREAM, 0, ends);
        process.emplace([this](const auto& ready) {
            ready(0);
            while (receive(ends[1]))
                ::send(ends[1], bytes, sizeof bytes, 0);
        });
    }
    ~Echo()
    {
        for (const int end : ends)
            ::close(end);
    }
    void exchange()
    {
        ::send(ends[0], bytes, sizeof bytes, 0);
        receive(ends[0]);
    }

private:
    bool receive(int end) { return ::recv(end, bytes, sizeof bytes, MSG_WAITALL) == sizeof bytes; }

    int ends[2];
    char bytes[2 * frames * sizeof(float)] = {};
    std::optional<OtherProcess> process;
};

// Measures clients that play through a server in another process, while one thread keeps reading their
// properties. `share` is the 99.9th percentile of the time of a call, relative to a block's duration. Hosts
// can spare up to 0.25. For comparison, an Echo exchanges as many samples at the same time.
void BlocksOfClients(benchmark::State& state)
{
    OtherProcess server([](const auto& ready) {
        GainServer gains;
        ready(gains.place.port);
        ::pause();
    });
    Echo echo;
    const ServerPlace place{.port = server.number};
    std::vector<std::unique_ptr<Client>> clients;
    for (int i = 0; i < state.range(0); ++i)
        clients.push_back(std::make_unique<Client>(place));

    Latencies ours, peer;
    for (auto _ : state) {
        std::vector<Latencies> each(clients.size());
        std::atomic<bool> done = false;
        std::thread panel([&] {
            while (!done)
                for (const auto& client : clients)
                    benchmark::DoNotOptimize(client->getbi(Property::load));
        });
        {
            std::vector<std::jthread> hosts;
            for (size_t i = 0; i < clients.size(); ++i)
                hosts.emplace_back([&, i] {
                    float left[frames] = {}, right[frames] = {};
                    play(each[i], [&] {
                        clients[i]->prcss(
                            {.frames = frames, .inputs = {left, right}, .outputs = {left, right}});
                    });
                });
            hosts.emplace_back([&] { play(peer, [&] { echo.exchange(); }); });
        }
        done = true;
        panel.join();
        for (const Latencies& client : each)
            ours.add(client);
    }
    state.counters["median_us"] = ours.highest(0.5);
    state.counters["99.9%_us"] = ours.highest();
    state.counters["peer_median_us"] = peer.highest(0.5);
    state.counters["peer_99.9%_us"] = peer.highest();
    state.counters["share"] = ours.highest() * 1000 / static_cast<double>(blockTime.count());
}
BENCHMARK(BlocksOfClients)
    ->Arg(1)
    ->Arg(8)
    ->Arg(32)
    ->Iterations(1)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

}
