#include "../Documents/Modules/Image.h"
#include "../Transport/RawPeer.h"
#include "RecentErrors.h"
#include "ServerRig.h"
#include "Soon.h"

#include <deque>
#include <gmock/gmock.h>
#include <random>

namespace {

// Return a part of a request as it is sent: the number of bytes, then the bytes.
std::string part(std::string_view bytes)
{
    const int length = static_cast<int>(bytes.size());
    return std::string(reinterpret_cast<const char*>(&length), sizeof length) + std::string(bytes);
}
template <class Number>
std::string part(Number number)
{
    return part(std::string_view(reinterpret_cast<const char*>(&number), sizeof number));
}
std::string header(int code)
{
    return part(static_cast<short>(code));
}
std::string registration(int instance, const std::string& folder = "", const std::string& name = "")
{
    return part(instance) + part(std::string_view(folder.c_str(), folder.size() + 1)) +
           part(std::string_view(name.c_str(), name.size() + 1));
}
const std::string greeting("VORLAN03", 9);
const std::string noPair = part(false) + part(-1) + part(-1) + part(short{-1});

struct GreetedPeer : RawPeer {
    explicit GreetedPeer(const GainServer& server) : RawPeer(CoreSckt::tcp, server.place.port)
    {
        says(greeting);
        EXPECT_EQ(hears(greeting.size()), greeting);
    }
};

}

TEST(PeerList, holdsAddressesAndNetworks)
{
    const PeerList peers("192.0.2.7 10.1.0.0/16 rubbish 1.2.3.4/99");
    for (const auto& [address, held] : {std::pair("192.0.2.7", true),
                                        {"192.0.2.8", false},
                                        {"10.1.200.3", true},
                                        {"10.2.0.1", false},
                                        {"1.2.3.4", false},
                                        {"127.0.0.1", false},
                                        {"", false}})
        EXPECT_EQ(peers.holds(address), held) << address;
    EXPECT_TRUE(peers.trusts("127.0.0.1"));
    EXPECT_TRUE(peers.trusts(CoreSckl::gethi("0")));
    EXPECT_FALSE(peers.trusts("192.0.2.8"));
}

TEST(Doorkeeper, logsEachRefusedAddressOnce)
{
    Doorkeeper door;
    door.peers = PeerList("192.0.2.7");
    recentErrors();
    const auto named = [&](const CoreAnsx& address) {
        EXPECT_EQ(door.admits(address), address == "192.0.2.7");
        return recentErrors().size();
    };
    EXPECT_EQ(named("192.0.2.7"), 0);
    EXPECT_EQ(named("192.0.2.8"), 1);
    EXPECT_EQ(named("192.0.2.8"), 0);
    size_t all = 0;
    for (int i = 0; i < 1000; ++i)    // many different addresses must not fill the log
        all += named("10.0." + CoreAnsx(i / 100) + "." + CoreAnsx(i % 100));
    EXPECT_LE(all, 100);
}

TEST(ServerThreads, answersInTheBinaryFormatOfEarlierVersions)
{
    GainServer gains;
    GreetedPeer peer(gains);
    const std::string id = fromHex("040000006E010000"), value = fromHex("0100000000"),
                      noPair = fromHex("010000000004000000FFFFFFFF04000000FFFFFFFF02000000FFFF");
    peer.says(fromHex("020000000800") + id + value + noPair);
    const std::string answer =
        id + fromHex("08000000") + std::string("1.4.440", 8) + noPair + fromHex("0400000021050000");
    EXPECT_EQ(peer.hears(answer.size()), answer);
}

TEST(ServerThreads, instancesHaveChannelsThatCanBeMutedSoloedAndMoved)
{
    GainServer gains;
    auto first = std::make_unique<Client>(gains.place);
    Client second(gains.place);
    ASSERT_TRUE(first->connected && second.connected);
    EXPECT_EQ(second.getbi(Property::channelCount), 2);
    EXPECT_EQ(second.whole(Property::instanceInChannel, 1), 1);

    const struct {
        Property::Flag state, begin, end;
    } switches[] = {{Property::channelIsSoloed, Property::soloChannel, Property::unsoloChannel},
                    {Property::channelIsMuted, Property::muteChannel, Property::unmuteChannel},
                    {Property::channelIsBypassed, Property::bypassChannel, Property::unbypassChannel}};
    for (const auto& each : switches) {
        EXPECT_TRUE(second.flag(each.begin, 0));
        for (const auto& other : switches)
            EXPECT_EQ(second.flag(other.state, 0), other.state == each.state) << other.state;
        EXPECT_TRUE(second.flag(each.end, 0));
        EXPECT_FALSE(second.flag(each.state, 0)) << each.state;
    }

    second.setbi(Property::moveInstance, 0, At(1));    // the two instances change places
    EXPECT_EQ(second.whole(Property::instanceInChannel, 0), 1);
    second.setbi(Property::moveInstance, 0, At(0));

    EXPECT_TRUE(second.flag(Property::soloChannel, 0));
    EXPECT_TRUE(second.flag(Property::channelIsMuted, 1)) << "in effect";
    first.reset();
    EXPECT_TRUE(soon([&] { return !second.flag(Property::channelIsMuted, 1); })) << "who soloed has left";
    Client third(gains.place);
    EXPECT_EQ(third.getbi(Property::channelCount), 2);
    EXPECT_EQ(third.whole(Property::instanceInChannel, 0), 2) << "it takes the free channel";
}

// Each request has to reach its own field in the console's records.
TEST(ServerThreads, reachesTheFieldsOfAConsole)
{
    struct Console : CoreOriv {
        bool o3gv_(CoreVclc& place) override { return place = value, true; }
        bool o3sv_(const CoreVclc& place) override { return value = place, true; }
        bool o3gc_(CoreColc& place) override { return place.attached = &column, true; }
        bool o3sc_(const CoreColc& place) override { return column = place, true; }
        CoreVclc value;
        CoreColc column;
    } console;
    GainServer gains;
    gains.registry().setog(&console);
    Client client(gains.place);
    int number = 10;
    const auto isAt = [&](int id, const int& field) {
        client.setbi(id, ++number, At(0));
        EXPECT_EQ(field, number) << id;
        EXPECT_EQ(client.whole(id, 0), number) << id;
    };
    isAt(449, console.value.value);
    isAt(476, console.value.value2);
    isAt(451, console.value.value3);
    isAt(464, console.value.value4);
    isAt(465, console.value.value5);
    isAt(457, console.column.value);
    isAt(458, console.column.value2);
    client.setbs(450, "text", At(0));
    EXPECT_EQ(console.value.text, "text");
    client.setbs(471, "third", At(0));
    EXPECT_EQ(console.value.text3, "third");
    client.setbd(463, 0.5, At(0));
    EXPECT_EQ(console.value.double2, 0.5);
}

template <class Sample>
std::vector<Sample> play(CoreDdst& engine)
{
    constexpr bool doubles = std::is_same_v<Sample, double>;
    engine.setbi(Property::loadProgram, 2);
    std::mt19937 random;
    std::uniform_real_distribution<Sample> loudness(-1, 1);
    std::vector<Sample> heard;
    for (int block = 0; block < 1000; ++block) {
        std::array<Sample, 64> left, right;
        for (auto* row : {&left, &right})
            std::ranges::generate(*row, [&] { return loudness(random); });
        engine.prcss({.inputs = {.rows = {left.data(), right.data()}, .doubles = doubles},
                      .outputs = {.rows = {left.data(), right.data()}, .doubles = doubles},
                      .frames = 64},
                     2);
        heard.insert(heard.end(), left.begin(), left.end());
        heard.insert(heard.end(), right.begin(), right.end());
    }
    return heard;
}

TEST(ServerThreads, playsAsALocalEngineDoes)
{
    for (const char* address : {"127.0.0.1", "."}) {
        GainServer gains("", {.address = address});
        const auto served = [&] {
            auto engine = proxyOn(gains.data);
            EXPECT_TRUE(engine->strte(address, gains.place.port, "/nowhere/", "Client.xml", false));
            return engine;
        };
        const auto floats = play<float>(*proxyOn(gains.data));
        EXPECT_THAT(floats, testing::Contains(testing::Gt(2)));
        EXPECT_TRUE(play<float>(*served()) == floats) << address;
        EXPECT_TRUE(play<double>(*served()) == play<double>(*proxyOn(gains.data))) << address;
    }
}

TEST(ServerThreads, refusesFailedInstancesTakenPortsAndForeignFiles)
{
    GainServer gains;
    gains.opens = false;
    EXPECT_FALSE(Client(gains.place).connected) << "an instance that could not open";
    EXPECT_FALSE(GainServer("", {.port = 0}).server->listens());
    EXPECT_FALSE(GainServer("", gains.place).server->listens()) << "the port is taken";

    gains.opens = true;
    Client client(gains.place);
    std::string content;
    EXPECT_FALSE(client.getfc("/etc/passwd", content));
}

// A setup can name any folder as its data, so the server must only open setups that no other user can write.
TEST(ServerThreads, opensNoSetupOfAnotherUser)
{
    GainServer gains;
    const TemporaryFolder client;
    for (const char* name : {"Own.xml", "Foreign.xml"})
        std::ofstream(client / name) << "<MASTER></MASTER>";
    std::filesystem::create_symlink(client / "Foreign.xml", client / "Link.xml");
    const auto opens = [&](const std::string& name) {
        GreetedPeer peer(gains);
        const std::string request = registration(0, client / "", name);
        peer.says(header(1) + request);
        EXPECT_EQ(peer.hears(request.size()).size(), request.size());
        return gains.lastSetup;
    };
    EXPECT_EQ(opens("Own.xml"), "Own.xml");
    std::filesystem::permissions(client.path, std::filesystem::perms::all);    // other users can write here
    EXPECT_EQ(opens("Own.xml"), "Server.xml");
    std::filesystem::permissions(client.path, std::filesystem::perms::owner_all);
    constexpr int nobody = 65534;
    if (chown((client / "Foreign.xml").c_str(), nobody, nobody) != 0)
        GTEST_SKIP() << "only root can make files of others";
    EXPECT_EQ(opens("Foreign.xml"), "Server.xml");
    EXPECT_EQ(opens("Link.xml"), "Server.xml");
}

TEST(ServerThreads, malformedRequestsAffectNoOtherClient)
{
    GainServer gains;
    Client other(gains.place);
    const std::string samples = part(std::string(256, '\x40'));
    const struct {
        const char* name;
        std::string says;
    } hostile[] = {
        {"a negative length", header(8) + fromHex("FFFFFFFF")},
        {"two gigabytes", header(8) + fromHex("FFFFFF7F")},
        {"an int of 100 bytes", header(11) + part(std::string(100, '\x7f')) + part(0) + noPair},
        {"a position that takes all memory",
         header(28) + part(405) + part(0x7fffffff) + part(true) + part(0) + part(-1) + part(short{-1})},
        {"more frames than samples", header(0) + registration(0) + header(1000) + part(1'000'000) +
                                         part(true) + part(short{0}) + part(120.0) + part(false) +
                                         part(short{4}) + part(short{4}) + samples + samples + samples +
                                         part(0.f)},
        {"a module call whose counts lie", header(7011) + part(1) + part(1L) + part(0) + part(0) + part(0) +
                                               part(0) + part(char{0}) + part(0x7fffffff)},
    };
    for (const auto& peer : hostile) {
        GreetedPeer raw(gains);
        raw.says(peer.says + header(3));
        raw.hears(100'000);
        EXPECT_TRUE(raw.isCutOff()) << peer.name;
        EXPECT_EQ(other.getbs(Property::serverVersion), "1.4.440") << "after " << peer.name;
        EXPECT_EQ(other.getbi(Property::channelCount), 1) << "after " << peer.name;
    }
}

// This test doesn't run under the thread sanitizer, which would take minutes for so many threads.
TEST(Server, freesTheResourcesOfClientsThatHaveLeft)
{
    GainServer gains;
    const auto files = [] {
        return std::distance(std::filesystem::directory_iterator("/proc/self/fd"),
                             std::filesystem::directory_iterator());
    };
    const auto mappings = [] {    // each thread that isn't joined leaves its stack mapped
        std::ifstream maps("/proc/self/maps");
        return std::count(std::istreambuf_iterator(maps), std::istreambuf_iterator<char>(), '\n');
    };
    const auto connects = [&](int times) {    // half of them don't greet as clients do
        for (; times > 0; times -= 50) {
            std::deque<RawPeer> peers;
            for (int i = 0; i < 50; ++i)
                peers.emplace_back(CoreSckt::tcp, gains.place.port).says(i % 2 ? greeting : "GET / HTTP");
            for (int i = 0; i < 50; ++i)
                EXPECT_EQ(peers[i].hears(9), i % 2 ? greeting : "");
        }
    };
    connects(100);
    const auto filesBefore = files(), mappingsBefore = mappings();
    connects(5000);
    for (int i = 0; i < 50; ++i) {
        GreetedPeer unbound(gains);
        unbound.says(header(1) + registration(0));
        EXPECT_EQ(unbound.hears(registration(i).size()), registration(i));
    }
    EXPECT_TRUE(soon([&] { return gains.living == 0; }));
    EXPECT_TRUE(soon([&] { return files() <= filesBefore; }));
    EXPECT_LT(mappings(), mappingsBefore + 500);
}

TEST(ServerThreads, runsSignedModulesForAllowedClientsOnly)
{
    const ModuleSigner signer = ModuleSigner::make_();
    const std::string keys = "<MODULEKEYS>" + signer.publicKey().str() + "</MODULEKEYS>";
    const std::string images[] = {signer.sign(moduleImage(1)), signer.sign(moduleImage(2))};
    const auto send = [](Client& client, const std::string& image) {
        return client.setsd(image.data(), static_cast<int>(image.size()));
    };

    GainServer gains(keys, {.address = "."});
    Client client(gains.place);
    EXPECT_EQ(send(client, moduleImage(1)), -1) << "nobody has signed it";
    for (int module = 1; module <= 2; ++module) {
        EXPECT_EQ(send(client, images[module - 1]), module);
        EXPECT_TRUE(client.binds(module, CoreDlls::version));
        EXPECT_EQ(client.versn(module), module);
    }
    EXPECT_TRUE(client.binds(2, CoreDlls::newInstance) && client.binds(2, CoreDlls::predict));
    const long instance = client.newi4(2);
    const float input = 3;
    float output = 0;
    EXPECT_TRUE(client.sdipr(2, instance, &input, 1, &output, 1));
    EXPECT_EQ(output, 6);
    EXPECT_FALSE(client.sdipr(1, instance, &input, 1, &output, 1)) << "it is the other module's";
    EXPECT_FALSE(client.sdipr(2, instance + 1, &input, 1, &output, 1));

    client.release(1);
    EXPECT_FALSE(client.binds(1, CoreDlls::version));
    EXPECT_EQ(send(client, images[0]), 3);

    GainServer closed(keys), open(keys + "<V4SERVERMODULEPEERS>127.0.0.1</V4SERVERMODULEPEERS>");
    Client refused(closed.place), allowed(open.place);
    EXPECT_EQ(send(refused, images[0]), -1);
    EXPECT_EQ(refused.versn(1), 0);
    EXPECT_EQ(send(allowed, images[0]), 1);
}
