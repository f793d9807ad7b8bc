#include "../Link/TestServer.h"
#include "ProxyRig.h"

#include <random>

namespace {

// An engine that clients use through a server.
struct Served {
    Served() { engine->setbi(Property::loadProgram, 1); }    // this program doubles the sound

    const Gains data;
    const CoreSptr<CoreDdst> engine = proxyOn(data);
    TestServer server{
        [this](short code, CorePtlc& channel) { CoreDdst::recve(code, engine.get(), channel); }};
};

// A client that may send wrong values.
struct Peer : CorePtlc {
    explicit Peer(const TestServer& server) : CorePtlc(std::make_shared<CorePool>())
    {
        socket = std::make_shared<CoreSckt>(CoreSckt::tcp);
        EXPECT_TRUE(socket->open_(0) && socket->cnnct(server.port, "127.0.0.1") && socket->msend() &&
                    socket->mrcve());
        socket->limits.message = 2000;
    }
    void asks(short code, const CoreTrsp& body)
    {
        header.setvl(0, code);
        header.send_(*socket);
        EXPECT_TRUE(body.sendf(*socket));
    }
    int acknowledged()
    {
        int answer = -1;
        EXPECT_TRUE(acknowledgement.recve(*socket));
        acknowledgement.getvl(0, answer);
        return answer;
    }
    // Checks that the server answers the next request, too.
    void expectsService()
    {
        properties[small].setvl(PropertyField::id, 306);
        properties[small].setvl(PropertyField::chain, -1);
        asks(1009, properties[small]);
        EXPECT_TRUE(properties[small].recve(*socket));
        EXPECT_EQ(received<short>(small), 1);
        EXPECT_EQ(acknowledged(), 1313);
    }
};

}

TEST(LinkedEngineThreads, playsAndAnswersLikeALocalEngine)
{
    Served there;
    Served here;
    const Gains data;
    const auto client = proxyOn(data);
    ASSERT_TRUE(client->strtc("127.0.0.1", there.server.port));
    EXPECT_TRUE(client->iscst());

    std::mt19937 random;
    std::uniform_real_distribution<double> noise(-0.5, 0.5);
    const auto difference = [&]<class Sample>(Sample, bool replacing) {
        std::array<std::vector<Sample>, 2> input, remote, local;
        for (int row = 0; row < 2; ++row) {
            for (int i = 0; i < 64; ++i)
                input[row].push_back(static_cast<Sample>(noise(random)));
            remote[row] = local[row] = input[row];
        }
        const auto play = [&](CoreDdst& engine, auto& output) {
            constexpr bool doubles = std::is_same_v<Sample, double>;
            engine.prcss({.inputs = {.rows = {input[0].data(), input[1].data()}, .doubles = doubles},
                          .outputs = {.rows = {output[0].data(), output[1].data()},
                                      .doubles = doubles,
                                      .replacing = replacing},
                          .frames = 64},
                         2);
        };
        play(*client, remote);
        play(*here.engine, local);
        EXPECT_NE(remote, input);
        double largest = 0;
        for (int row = 0; row < 2; ++row)
            for (int i = 0; i < 64; ++i)
                largest = std::max(largest, std::abs(double{remote[row][i]} - double{local[row][i]}));
        return largest;
    };
    std::jthread reading([&](const std::stop_token& end) {    // uses another connection than the blocks
        while (!end.stop_requested())
            client->getbs(Property::programName);
    });
    for (int block = 0; block < 1000; ++block)
        ASSERT_TRUE(difference(0.f, true) == 0 && difference(0.0, true) == 0) << block;
    EXPECT_LT(difference(0.0, false), 1e-12);    // blocks that add to the output may differ in the last bits

    reading = {};
    EXPECT_EQ(client->getbs(Property::programName), "Gain 2");
    const CorePrcs::CoreBnst first{0};
    client->setbd(Property::position, 0.25, &first, 0);
    EXPECT_EQ(there.engine->getbd(Property::position, &first, 0),
              client->getbd(Property::position, &first, 0));
    client->getck(false, false);    // the first save may still change the state
    const CoreAnsx state = client->getck(false, false);
    EXPECT_EQ(state, there.engine->getck(false, false));
    EXPECT_GT(state.Length(), 100);
    EXPECT_NO_THROW(client->setck(state));

    client->stopc();
    EXPECT_NE(client->getbs(Property::programName), "Gain 2");
}

TEST(LinkedEngineThreads, sendsOnlyFilesThatItsSetupNames)
{
    Served there;
    const TemporaryFolder outside;
    replaceFile(outside / "secret", "secret");
    std::filesystem::create_symlink(outside / "secret", there.data.folder / "link");
    EngineLink link(std::make_shared<CorePool>());
    ASSERT_TRUE(link.strtc("", there.server.port));

    std::string content;
    EXPECT_TRUE(link.getfc(there.data.folder / "ROM.XML", content));
    EXPECT_EQ(content, readFile(there.data.folder / "rom.xml"));
    const std::string hidden[] = {outside / "secret",
                                  there.data.folder / "link",
                                  there.data.folder / ("../" + outside.path.filename().string() + "/secret"),
                                  there.data.folder / "Programs",
                                  "/etc/passwd",
                                  ""};
    for (const std::string& path : hidden)
        EXPECT_FALSE(link.getfc(path, content)) << path;
}

// A client can name any file as a setup. If this file isn't a setup, the server must not send other files
// from the same folder.
TEST(LinkedEngineThreads, sendsNoFilesFromTheFolderOfAnInvalidSetup)
{
    const TemporaryFolder home;
    replaceFile(home / "secret", "secret");
    replaceFile(home / "profile", "alias");
    const CorePrcs::Services services{.pool = std::make_shared<CorePool>(),
                                      .blink = std::make_shared<CoreBlnk>()};
    CoreDdst engine(services, {.folder = home / "", .name = "profile"});
    const TestServer server([&](short code, CorePtlc& channel) { CoreDdst::recve(code, &engine, channel); });
    EngineLink link(services.pool);
    ASSERT_TRUE(link.strtc("", server.port));
    std::string content;
    EXPECT_FALSE(link.getfc(home / "secret", content));
}

TEST(LinkedEngineThreads, keepsServingAfterMalformedRequests)
{
    Served there;
    Peer peer(there.server);
    there.engine->getck(false, false);    // the first save may still change the state
    const CoreAnsx state = there.engine->getck(false, false);

    // This state is shorter than its stated size.
    peer.chunk.setvl(CorePtlc::ChunkField::size, 1'000'000);
    peer.chunk.setvl(CorePtlc::ChunkField::bytes, "abcd", 4);
    peer.asks(CorePtlc::writeChunk, peer.chunk);
    EXPECT_EQ(peer.acknowledged(), 0);
    EXPECT_EQ(there.engine->getck(false, false), state);

    for (const int count : {-1, 2, 1 << 30}) {    // wrong counts, as the table has one entry
        CoreTrsp& table = peer.propertyTables[CorePtlc::integers];
        table.setvl(CorePtlc::TableField::count, count);
        peer.asks(1017, table);
        EXPECT_TRUE(table.recve(*peer.socket));
        EXPECT_EQ(table.length(CorePtlc::TableField::values), 0);
        EXPECT_EQ(peer.acknowledged(), 0);
    }

    // This property needs a context, and has none.
    peer.properties[CorePtlc::flag].setvl(CorePtlc::PropertyField::id, 289);
    peer.asks(1001, peer.properties[CorePtlc::flag]);
    EXPECT_TRUE(peer.properties[CorePtlc::flag].recve(*peer.socket));
    EXPECT_EQ(peer.acknowledged(), 1313);

    peer.asks(1021, peer.properties[CorePtlc::wide]);    // this request gets no answer
    peer.expectsService();

    // These blocks state wrong numbers of frames or channels.
    const std::vector<float> samples(64, 1.f);
    for (const auto& [frames, channels, hostChannels] :
         {std::array{1 << 30, 2, 4}, {-1, 2, 2}, {64, 4, 4}, {64, 9, -1}, {64, 0, 0}}) {
        using Field = CorePtlc::BlockField;
        peer.block.setvl(Field::frames, frames);
        peer.block.setvl(Field::replacing, true);
        peer.block.setvl(Field::channels, channels);
        peer.block.setvl(Field::hostChannels, hostChannels);
        for (int row = 0; row < 4; ++row)
            peer.block.setvl(Field::samples + row, samples.data(), row < 2 ? 64 : 1);
        peer.asks(CorePtlc::processBlock, peer.block);
        EXPECT_TRUE(peer.block.recve(*peer.socket));
        EXPECT_EQ(peer.block.length(Field::samples), 64 * 4);
        EXPECT_EQ(peer.block.length(Field::samples + 3), 4);
    }

    // Clients over TCP can't add data folders of the server.
    peer.properties[CorePtlc::text].setvl(CorePtlc::PropertyField::id, 344);
    peer.properties[CorePtlc::text].setvl(CorePtlc::PropertyField::value, CoreAnsx("/etc/"));
    peer.asks(1012, peer.properties[CorePtlc::text]);
    EXPECT_EQ(peer.acknowledged(), 1313);
    EXPECT_EQ(there.engine->getbi(Property::moreDataPaths), 0);
    peer.expectsService();
}
