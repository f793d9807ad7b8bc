#include "RawPeer.h"
#include "RemoteEngine.h"

#include <gmock/gmock.h>

namespace {

class TwoProcessesThreads : public testing::TestWithParam<int> {
protected:
    const int kind = GetParam();
    const int port = portFor(kind);
    void TearDown() override
    {
        if (port)
            ::unlink(localPath(port).c_str());
    }
};

INSTANTIATE_TEST_SUITE_P(Kinds, TwoProcessesThreads, testing::Values(CoreSckt::tcp, CoreSckt::local));

TEST_P(TwoProcessesThreads, audioAndPropertiesAreSentAtTheSameTime)
{
    OtherProcess engine([this](const auto& ready) {
        CoreSckt listener(kind);
        runEngines(listener, ready, port);
    });
    EngineClient audio(kind, engine.number);
    EngineClient control(kind, engine.number);
    ASSERT_TRUE(audio.connected && control.connected);

    std::atomic<bool> done = false;
    std::thread turningKnobs([&] {
        while (!done)
            EXPECT_NO_THROW(control.setProperty(0.5));
    });
    int wrong = 0;
    for (int block = 0; block < 3000; ++block) {
        float left[64], right[64];
        std::fill_n(left, 64, static_cast<float>(block));
        std::fill_n(right, 64, static_cast<float>(-block));
        const bool processed = audio.process(left, right, 64);
        wrong += !processed || left[63] != block / 2.f || right[0] != -block / 2.f;
    }
    done = true;
    turningKnobs.join();
    EXPECT_EQ(wrong, 0);

    engine.end();
    float samples[64] = {};
    EXPECT_FALSE(audio.process(samples, samples, 64));
    EXPECT_THROW(control.setProperty(0.5), CoreAnsx);
    EXPECT_FALSE(EngineClient(kind, engine.number).connected);
}

// The server takes its clients one after the other. A client that hangs the server would keep the next one
// out.
TEST_P(TwoProcessesThreads, noPeerKeepsTheServerFromTheNextOne)
{
    OtherProcess engine([this](const auto& ready) {
        CoreSckt listener(kind);
        listener.limits = {50, 50, 50};
        if (!listener.open_(port) || !listener.bind_() || !listener.listn(50))
            return;
        ready(port ? port : listener.port());
        for (;;)
            if (const auto socket = listener.accpt())
                serveEngine(*socket);
    });
    const auto servesTheNext = [&] { return EngineClient(kind, engine.number).connected; };

    const std::string greeting("VORLAN03", 9);
    const std::string blockCode = fromHex("02000000E803");
    const struct {
        const char* name;
        std::string says;
    } hostile[] = {
        {"says nothing", ""},
        {"greets in another way", "GET / HTTP/1.1\r\n\r\n"},
        {"greets and stays", greeting},
        {"announces a negative length", greeting + fromHex("FFFFFFFF")},
        {"announces two gigabytes", greeting + blockCode + fromHex("FFFFFF7F")},
        {"stops inside a message", greeting + blockCode + fromHex("04000000")},
    };
    for (const auto& peer : hostile) {
        RawPeer raw(kind, engine.number);
        raw.says(peer.says);
        EXPECT_TRUE(servesTheNext()) << "after one that " << peer.name;
    }

    EngineClient deaf(kind, engine.number);
    deaf.messages.code.setvl(0, EngineMessages::blockCode);
    deaf.messages.block.resze(EngineMessages::firstSamples, 10'000);
    do {    // sends blocks, but never reads an answer
        deaf.messages.code.send_(deaf.socket);
    } while (deaf.messages.block.sendf(deaf.socket));
    EXPECT_TRUE(servesTheNext());

    {
        OtherProcess killed([&](const auto& ready) {
            RawPeer raw(kind, engine.number);
            raw.says(greeting + blockCode + fromHex("04000000"));
            ready(1);
            ::pause();
        });
    }
    EXPECT_TRUE(servesTheNext());
}

}
