#include "ServerRig.h"

#include "CoreXutl.h"
#include "Deployment.h"

#include <gmock/gmock.h>
#include <thread>

namespace {

template <class Question>
bool soon(Question question)
{
    for (int i = 0; i < 500 && !question(); ++i)
        CoreXutl::sleep(10);
    return question();
}

}    // namespace

TEST(PeerList, HoldsAddressesAndNetworks)
{
    const PeerList peers("192.0.2.7 10.1.0.0/16 rubbish 1.2.3.4/99");
    for (const auto& [address, held] : {std::pair("192.0.2.7", true),
                                        {"192.0.2.8", false},
                                        {"10.1.200.3", true},
                                        {"10.2.0.1", false},
                                        {"1.2.3.4", false},
                                        {"", false}})
        EXPECT_EQ(peers.holds(address), held) << address;
    PeerList own;
    EXPECT_FALSE(own.holds("127.0.0.1"));
    own.addOwn();
    EXPECT_TRUE(own.holds("127.0.0.1"));
}

// A client reads the server's version, byte by byte.
TEST(ServerThreads, AnswersOnTheWireAsItAlwaysDid)
{
    GainServer gains;
    ASSERT_TRUE(gains.server->listens());
    RawPeer peer(CoreSckt::tcp, gains.port);
    const std::string greeting(Deployment::settings().handshake.c_str(), 9);
    peer.says(greeting);
    EXPECT_EQ(peer.hears(9), greeting);

    const std::string id = fromHex("040000006E010000"), value = fromHex("0100000000"),
                      noPair = fromHex("010000000004000000FFFFFFFF04000000FFFFFFFF02000000FFFF");
    peer.says(fromHex("020000000800") + id + value + noPair);
    const std::string answer =
        id + fromHex("08000000") + std::string("1.4.440", 8) + noPair + fromHex("0400000021050000");
    EXPECT_EQ(peer.hears(answer.size()), answer);
}

TEST(ServerThreads, ChannelsOfAConsole)
{
    GainServer gains;
    auto first = std::make_unique<Client>(gains);
    Client second(gains);
    ASSERT_TRUE(first->connected && second.connected);
    EXPECT_EQ(second.getbi(376), 2);    // positions
    EXPECT_EQ(second.whole(377, 1), 1);

    EXPECT_TRUE(second.flag(387, 0));    // solo for the first
    EXPECT_TRUE(second.flag(386, 1)) << "the other is muted in effect";
    EXPECT_FALSE(second.flag(386, 0));

    first.reset();
    EXPECT_TRUE(soon([&] { return !second.flag(386, 1); })) << "who soloed has left";
    Client third(gains);
    EXPECT_EQ(third.getbi(376), 2);
    EXPECT_EQ(third.whole(377, 0), 2) << "it takes the free position";
    EXPECT_EQ(gains.made, 3);
}

TEST(ServerThreads, PlaysAsALocalEngineDoes)
{
    GainServer gains;
    const auto local = proxyOn(gains.data), remote = proxyOn(gains.data);
    ASSERT_TRUE(remote->strte("127.0.0.1", gains.port, "/nowhere/", "Client.xml", false));

    for (const auto& engine : {local, remote})
        engine->setbi(88, 2);
    std::vector<std::vector<double>> heard(2);
    for (int block = 0; block < 300; ++block)
        for (int i = 0; i < 2; ++i) {
            std::vector<double> left(64, 0.01 * (block % 7)), right(64, 0.02);
            (i ? *remote : *local)
                .prcss({.inputs = {.rows = {left.data(), right.data()}, .doubles = true},
                        .outputs = {.rows = {left.data(), right.data()}, .doubles = true},
                        .frames = 64},
                       2);
            heard[i].insert(heard[i].end(), left.begin(), left.end());
        }
    EXPECT_EQ(heard[0], heard[1]);
    EXPECT_THAT(heard[0], testing::Contains(testing::Gt(0.1)));
}

TEST(ServerThreads, RefusesWhatItShould)
{
    {
        GainServer broken;
        broken.opens = false;
        EXPECT_FALSE(Client(broken).connected) << "an instance that could not open";
    }
    {
        GainServer silent("", 0);
        EXPECT_FALSE(silent.server->listens());
    }
    GainServer gains;
    Client client(gains);
    const std::string image = "no code";
    EXPECT_EQ(client.setsd(image.data(), image.size()), -1) << "nobody has signed it";
    EXPECT_EQ(client.newi4(1), 0);
    EXPECT_FALSE(client.binds(7, 9));
    std::string content;
    EXPECT_FALSE(client.getfc("/etc/passwd", content));
    const CoreBnst place{0, -1};
    client.setbi(405, 2'000'000'000, &place);    // a position that would take all memory
    EXPECT_EQ(client.getbi(376), 1);
}

// Three servers that hear of each other by their directories: each knows all, under names of their own.
TEST(ServerThreads, ServersFindEachOther)
{
    const std::string keys = "<V4DISCOVERYSERVERADDRESS>127.255.255.255</V4DISCOVERYSERVERADDRESS>"
                             "<V4DISCOVERYSERVERPORT>" +
                             std::to_string(freePort()) +
                             "</V4DISCOVERYSERVERPORT><V4DISCOVERYPERIOD>50</V4DISCOVERYPERIOD>"
                             "<V4DISCOVERYREPLICATION>3</V4DISCOVERYREPLICATION>"
                             "<V4DISCOVERYNEXTSERVERPORT>-1</V4DISCOVERYNEXTSERVERPORT>";
    GainServer one(keys), two(keys);
    auto three = std::make_unique<GainServer>(keys);
    EngineLink client(std::make_shared<CorePool>());
    ASSERT_TRUE(client.strtc("127.0.0.1", one.port));    // an instance would be sent on to the next server
    const auto known = [&] {
        CoreXml_ directory;
        const CoreNode* root = directory.getfc(client.getbs(487));
        return root && root->getcd("ROOT") ? std::ssize(root->getcd("ROOT")->getcn()) : 0;
    };
    EXPECT_TRUE(soon([&] { return known() == 3; }));
    EXPECT_TRUE(soon([&] { return client.getbi(489) == two.port || client.getbi(489) == three->port; }));
    three.reset();
    EXPECT_TRUE(client.iscst());
    EXPECT_EQ(client.getbs(366), "1.4.440");
}
