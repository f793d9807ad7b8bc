#include "../Link/TestServer.h"
#include "ServerRig.h"
#include "Soon.h"

#include <gmock/gmock.h>

namespace {

using testing::IsSupersetOf;

// Servers that receive each other's broadcasts. All listen at the same port, where only a broadcast reaches
// each of them.
struct Neighbourhood {
    std::unique_ptr<GainServer> server(const std::string& name, const ServerPlace& place = {}) const
    {
        return std::make_unique<GainServer>(
            "<V4DISCOVERYSERVERADDRESS>127.255.255.255</V4DISCOVERYSERVERADDRESS>"
            "<V4DISCOVERYPERIOD>5</V4DISCOVERYPERIOD><V4DISCOVERYSERVERPORT>" +
                std::to_string(port) + "</V4DISCOVERYSERVERPORT><V4DISCOVERYSERVERNAME>" + name +
                "</V4DISCOVERYSERVERNAME>",
            place);
    }
    const int port = freePort();
};

std::vector<CoreDrnv::CoreRdlc> directory(CoreDrnv& ring)
{
    CoreXml_ document;
    std::vector<CoreDrnv::CoreRdlc> records;
    for (const CoreNode& node : document.getfc(ring.getdr(false))->getcd("ROOT")->getcn())
        records.push_back(CoreDdsc::readx(node));
    return records;
}
std::vector<CoreDrnv::CoreRdlc> directory(GainServer& server)
{
    return directory(server.registry().getdr());
}

std::vector<int> ports(GainServer& server)
{
    std::vector<int> ports;
    for (const auto& record : directory(server))
        ports.push_back(record.port);
    return ports;
}

}

TEST(DiscoveryThreads, threeServersOfOneNameGetDifferentNames)
{
    const Neighbourhood street;
    const std::unique_ptr<GainServer> servers[] = {street.server("Studio"), street.server("Studio"),
                                                   street.server("Studio")};
    for (const auto& server : servers) {
        EXPECT_TRUE(soon([&] { return server->registry().getrc() == 2 && directory(*server).size() == 3; }));
        std::set<CoreAnsx> names;
        for (const auto& record : directory(*server)) {
            names.insert(record.name + record.suffix);
            EXPECT_EQ(record.alive == -1, record.port == server->place.port) << "alone its own";
        }
        EXPECT_EQ(names.size(), 3);
    }
}

TEST(DiscoveryThreads, aRestartedServerIsLinkedAgain)
{
    const Neighbourhood street;
    const auto one = street.server("One"), two = street.server("Two");
    auto three = street.server("Three");
    // There may be more records: a server that restarts before its old record has expired takes another
    // name.
    const auto allKnow = [&] {
        return soon([&] {
            return std::ranges::all_of(
                std::array{one.get(), two.get(), three.get()}, [&](GainServer* server) {
                    return server->registry().getrc() == 2 &&
                           testing::Matches(IsSupersetOf(
                               {one->place.port, two->place.port, three->place.port}))(ports(*server));
                });
        });
    };
    EXPECT_TRUE(allKnow());
    for (const ServerPlace& place : {three->place, ServerPlace()}) {
        three.reset();
        EXPECT_TRUE(soon([&] { return one->registry().getrc() == 1 && two->registry().getrc() == 1; }));
        three = street.server("Three", place);
        EXPECT_TRUE(allKnow()) << "on port " << place.port;
    }
}

// An exception in the thread that asks the server would end the whole daemon or host.
TEST(Discovery, aServerThatEndsInTheMiddleOfAnAnswerIsLinkedAgain)
{
    TestServer ending([](short, CorePtlc& channel) {
        ASSERT_TRUE(channel.receives(CorePtlc::text));
        channel.properties[CorePtlc::text].sendf(*channel.socket);
        channel.socket->close();
    });
    CoreDsga registry(std::make_shared<CorePool>(), "");
    ASSERT_TRUE(registry.setrg("Ending", "127.0.0.1", ending.port));
    EXPECT_NO_THROW(EXPECT_TRUE(registry.setrg("Ending", "127.0.0.1", ending.port)));
    EXPECT_TRUE(soon([&] { return ending.greeted == 6; }));
}

// The neighbour greets, but never answers. A call to it would take five seconds.
TEST(DiscoveryThreads, aSilentNeighbourDoesNotKeepAServerFromEnding)
{
    std::atomic<bool> asked = false;
    TestServer silent([&](short, CorePtlc&) { asked = true; });
    auto server = Neighbourhood().server("One");
    server->registry().getdr().setdr("<ROOT><NODE><V4DISCOVERYSERVERNAME>Silent</V4DISCOVERYSERVERNAME>"
                                     "<V4SERVERADDRESS>127.0.0.1</V4SERVERADDRESS><V4SERVERPORT>" +
                                     CoreAnsx(silent.port) + "</V4SERVERPORT></NODE></ROOT>");
    ASSERT_TRUE(soon([&] { return server->registry().getrc() == 1; }));
    ASSERT_TRUE(soon([&] { return asked.load(); }));
    const auto start = std::chrono::steady_clock::now();
    server.reset();
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(4));
}

// Neighbours may still send a record with the server's old address, which must be ignored.
TEST(DiscoveryThreads, aServerThatMovesIsKnownByItsNewAddressAlone)
{
    Doorkeeper door;
    const int port = freePort();
    const auto serverAt = [&](const char* name, const char* address, bool everywhere) {
        return std::make_unique<CoreDrng>(std::make_shared<CoreDsga>(std::make_shared<CorePool>(), ""),
                                          CoreDrng::Setup{.hostAddress = address,
                                                          .everywhere = everywhere,
                                                          .serverPort = 1,
                                                          .broadcastAddress = "127.255.255.255",
                                                          .discoveryPort = port,
                                                          .name = name,
                                                          .suffix = "1",
                                                          .periodMilliseconds = 5},
                                          door);
    };
    const CoreDrnv::CoreRdlc before{
        .name = "Moves", .suffix = "1", .address = "127.0.0.8", .payload = "127.0.0.8:1", .port = 1};
    const auto stays = serverAt("Stays", "127.0.0.9", false);
    stays->setrl(before);
    const auto moves = serverAt("Moves", "127.0.0.8", true);
    const CoreAnsx own = CoreSckl::gethi("0");
    const auto isKnownTo = [&](CoreDrng& ring) {
        const auto records = directory(ring);
        const auto named = [](const auto& record) { return record.name == "Moves"; };
        const auto known = std::ranges::find_if(records, named);
        return std::ranges::count_if(records, named) == 1 && known->suffix == "1" && known->address == own;
    };
    EXPECT_TRUE(soon([&] { return isKnownTo(*moves) && isKnownTo(*stays); }));
    moves->setrl(before);
    EXPECT_TRUE(isKnownTo(*moves)) << "it takes itself for another server";
}

// On each machine, 127.0.0.1 is that machine itself. So a server with another address must ignore a record
// with 127.0.0.1.
TEST(Discovery, loopbackAddressesAreAcceptedOnlyWithoutAnotherAddress)
{
    Doorkeeper door;
    for (const auto& [own, counts] : {std::pair("127.0.0.1", true), {"192.0.2.1", false}}) {
        CoreDrng ring(std::make_shared<CoreDsga>(std::make_shared<CorePool>(), ""),
                      {.hostAddress = own, .replication = -1}, door);
        ring.setrl({.name = "Early", .address = "127.0.0.1", .payload = "127.0.0.1:1", .port = 1});
        EXPECT_EQ(directory(ring).size(), counts) << own;
    }
}

// The next server is the one that follows in the order of the names. If the setup has a port for the next
// server, or a replication of 1, the setup's address is used instead.
TEST(Discovery, theNextServerFollowsInTheRing)
{
    Doorkeeper door;
    const struct {
        const char* own;
        int replication, next;
        const char* address;
        int port;
        bool fromRing;
    } cases[] = {{"C", 3, -1, "127.0.0.4", 4, true},
                 {"D", 3, -1, "127.0.0.1", 1, true},
                 {"C", 1, -1, "configured", -1, false},
                 {"C", 3, 0, "configured", 0, false}};
    for (const auto& expected : cases) {
        CoreDrng ring(std::make_shared<CoreDsga>(std::make_shared<CorePool>(), ""),
                      {.hostAddress = "127.0.0.9",
                       .discoveryPort = freePort(),
                       .name = expected.own,
                       .suffix = "1",
                       .replication = expected.replication,
                       .nextAddress = "configured",
                       .nextPort = expected.next},
                      door);
        for (int port = 1; port <= 4; ++port) {
            const CoreAnsx address = "127.0.0." + CoreAnsx(port);
            ring.setrl({.name = std::string(1, static_cast<char>('@' + port)),
                        .suffix = "1",
                        .address = address,
                        .payload = address,
                        .port = port});
        }
        CoreAnsx address;
        int port = 0;
        EXPECT_EQ(ring.getdn(address, port), expected.fromRing);
        EXPECT_EQ(address, expected.address);
        EXPECT_EQ(port, expected.port);
    }
}
