#include "../../Tests/Front/ProxyRig.h"
#include "../../Tests/Transport/RemoteEngine.h"
#include "Latencies.h"

#include <benchmark/benchmark.h>

// Blocks of 64 frames through an engine in another process, while another thread reads its properties. The
// engine leaves the sound as it is, so the way there and back counts.

namespace {

constexpr int frames = 64;
constexpr double blockMicroseconds = frames * 1e6 / 44100;

void serve(const CoreSptr<CoreSckt>& socket, CoreDdst& engine)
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

void LinkedBlocks(benchmark::State& state)
{
    const Gains data(1);
    const int port = 100'000 + ::getpid();
    OtherProcess server([&](const OtherProcess::Ready& ready) {
        const auto engine = proxyOn(data);
        CoreSckt listener(CoreSckt::local);
        if (!listener.open_(port) || !listener.bind_() || !listener.listn(50))
            return;
        ready(port);
        for (;;)
            if (CoreSptr<CoreSckt> socket = listener.accpt())
                std::thread([socket, engine] { serve(socket, *engine); }).detach();
    });
    const auto engine = proxyOn(data);
    if (!engine->strtc(".", port))
        return state.SkipWithError("no connection");

    std::atomic<bool> done = false;
    std::thread readingProperties([&] {
        while (!done)
            engine->getbd(155);
    });
    Latencies blocks;
    float samples[2][frames] = {};
    const HostBlock block{.inputs = {.rows = {samples[0], samples[1]}},
                          .outputs = {.rows = {samples[0], samples[1]}},
                          .frames = frames};
    for (auto _ : state)
        blocks.measure([&] { engine->prcss(block, 2); });
    done = true;
    readingProperties.join();

    const double highest = blocks.highest();
    state.counters["99.9%_us"] = highest;
    state.counters["of_the_block"] = highest / blockMicroseconds;    // a quarter at most
}
BENCHMARK(LinkedBlocks)->Iterations(100'000)->UseRealTime();

}
