#include "ServerRig.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <limits>
#include <random>

namespace {

// A client that sends random requests with random values in the correct format. ServerTests covers malformed
// requests.
class RandomClient {
public:
    RandomClient(const ServerPlace& place, unsigned seed) : link(place), random(seed)
    {
        link.setbi(Property::loadProgram, 4);    // this program convolves
        play();
        // Random requests would seldom combine these two values.
        link.setbl(Property::setupProgramRate, 10'000'000);
        link.setbi(Property::rate, std::numeric_limits<int>::max());
    }

    void asks()
    try {
        constexpr int sizes[] = {
            Property::rate,           Property::modelRate,        Property::hostBlockSize,
            Property::programRate,    Property::setupProgramRate, Property::forcedOffset,
            Property::rateConversion, Property::stageLimit};
        const int id = below(8) ? below(600) : oneOf(sizes);
        const CoreBnst place{small(), small()};
        const CoreBnst* context = below(4) ? &place : nullptr;
        const auto chain = static_cast<short>(below(8) ? below(3) - 1 : whole());
        switch (below(14)) {
        case 0:
            return void(link.getbb(id, context, chain));
        case 1:
            return void(link.getbd(id, context, chain));
        case 2:
            return void(link.getbl(id, context, chain));
        case 3:
            return void(link.getbi(id, context, chain));
        case 4:
            return void(link.getbh(id, context, chain));
        case 5:
            return void(link.getbs(id, context, chain));
        case 6:
            return link.setbb(id, below(2), context, chain);
        case 7:
            return link.setbd(id, number(), context, chain);
        case 8:
            return link.setbl(id, whole(), context, chain);
        case 9:
            if (id != Property::bindInstance)    // must not bind to another client's instance
                link.setbi(id, whole(), context, chain);
            return;
        case 10:
            return link.setbh(id, static_cast<short>(whole()), context, chain);
        case 11:
            return link.setbs(id, text(), context, chain);
        case 12:
            return link.setbv(id, context, chain);
        case 13:
            return play();
        }
    } catch (const CoreAnsx&) {    // the server has refused the request
    }

private:
    int below(int end) { return std::uniform_int_distribution(0, end - 1)(random); }
    template <class Value, size_t count>
    Value oneOf(const Value (&values)[count])
    {
        return values[below(count)];
    }
    int small() { return below(8) ? below(10) - 1 : whole(); }
    int whole()
    {
        constexpr int most = std::numeric_limits<int>::max(), least = std::numeric_limits<int>::min();
        return oneOf({0, 1, 2, -1, 16, 255, 4096, 44100, 768'000, 10'000'000, 1 << 24, most, least});
    }
    double number()
    {
        using Limits = std::numeric_limits<double>;
        return oneOf({0.0, 1.0, -1.0, 0.5, 1e9, Limits::max(), Limits::infinity(), Limits::quiet_NaN(),
                      Limits::denorm_min()});
    }
    CoreAnsx text()
    {
        const std::string long_(5000, 'x');
        return oneOf({"", "0", "1", "NULL", "MIX1", "EVF1", "a+b", "%n%s", "../../../etc/passwd",
                      "Gain 2.xml", "<PROGRAM><NAME>x</NAME></PROGRAM>", "<MASTER>", "READPROGRAM",
                      "SAVEPROGRAM", "CLEARBANK", "2147483647", long_.c_str()});
    }
    void play()
    {
        std::vector<float> samples(oneOf({1, 16, 64, 1024}), static_cast<float>(number()));
        EngineLink::Block block{.frames = static_cast<int>(samples.size()),
                                .level = static_cast<short>(below(5)),
                                .tempo = number(),
                                .channels = static_cast<short>(small()),
                                .hostChannels = static_cast<short>(small())};
        block.inputs = {samples.data(), samples.data(), samples.data(), samples.data()};
        block.outputs = {samples.data(), samples.data()};
        link.prcss(block);
    }

    Client link;
    std::mt19937 random;
};

int fromEnvironment(const char* name, int otherwise)
{
    const char* text = std::getenv(name);
    return text ? std::atoi(text) : otherwise;
}

}

// To try more requests, run: RANDOM_REQUESTS=1000000 RANDOM_SEED=2 ServerTests --gtest_filter=RandomRequests*
TEST(RandomRequests, dontChangeTheSoundOfOtherClients)
{
    GainServer gains;
    gains.data.wave("click", {1, 0});
    gains.data.program("Click", DataFolder::section(1, "click") + "<SMOOTH>1</SMOOTH>");
    const auto neighbour = proxyOn(gains.data);
    ASSERT_TRUE(neighbour->strte("127.0.0.1", gains.place.port, "/nowhere/", "Client.xml", false));
    neighbour->setbi(Property::loadProgram, 1);
    const auto heard = [&] {
        std::array<float, 64> row;
        row.fill(0.1f);
        neighbour->prcss({.inputs = {.rows = {row.data(), row.data()}},
                          .outputs = {.rows = {row.data(), row.data()}},
                          .frames = std::ssize(row)},
                         2);
        return row.back();
    };
    for (int i = 0; i < 1000; ++i)
        heard();
    ASSERT_FLOAT_EQ(heard(), 0.2f);

    unsigned seed = fromEnvironment("RANDOM_SEED", 1);
    const int requests = fromEnvironment("RANDOM_REQUESTS", 10'000);
    std::optional<RandomClient> client;
    for (int i = 0; i < requests; ++i) {
        if (i % 5000 == 0)
            client.emplace(gains.place, seed++);
        client->asks();
        if (i % 100 == 0) {
            ASSERT_FLOAT_EQ(heard(), 0.2f) << "after request " << i;
        }
    }
}
