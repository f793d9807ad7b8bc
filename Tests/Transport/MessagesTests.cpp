#include "CoreTrsp.h"
#include "RawPeer.h"

#include <gmock/gmock.h>

namespace {

using testing::Each;

CoreTrsp messageOf(std::initializer_list<short> types, int fieldLimit = CoreTrsp::usualLimit)
{
    CoreTrsp message(std::make_shared<CorePool>(), fieldLimit);
    for (const short type : types)
        message.addty(type);
    return message;
}

class MessagesOverStreams : public testing::TestWithParam<int> {
protected:
    Conversation ends{GetParam()};
    RawPeer& peer = ends.peer;
    CoreSckt& socket = *ends.socket;
};

INSTANTIATE_TEST_SUITE_P(Kinds, MessagesOverStreams, testing::Values(CoreSckt::tcp, CoreSckt::local));

TEST_P(MessagesOverStreams, areSentAsLengthsAndBytesAndReadBack)
{
    auto code = messageOf({CoreTrsp::shorts});
    auto body = messageOf({CoreTrsp::ints, CoreTrsp::text, CoreTrsp::doubles});
    code.setvl(0, 1000);
    body.setvl(0, 7);
    body.setvl(1, "abc");
    body.setvl(2, 0.5);
    EXPECT_EQ(code.getsz() + body.getsz(), 34);

    code.send_(socket);
    EXPECT_EQ(peer.hearsNow(), "");
    EXPECT_TRUE(body.sendf(socket));
    const std::string wire = peer.hears(34);
    EXPECT_EQ(wire, fromHex("02000000E8030400000007000000040000006162630008000000000000000000E03F"));

    peer.says(wire);
    auto receivedCode = messageOf({CoreTrsp::shorts});
    auto receivedBody = messageOf({CoreTrsp::ints, CoreTrsp::text, CoreTrsp::doubles});
    ASSERT_TRUE(receivedCode.recve(socket) && receivedBody.recve(socket));
    short number = 0;
    int id = 0;
    CoreAnsx text;
    double value = 0;
    receivedCode.getvl(0, number);
    receivedBody.getvl(0, id);
    receivedBody.getvl(1, text);
    receivedBody.getvl(2, value);
    EXPECT_EQ(number, 1000);
    EXPECT_EQ(id, 7);
    EXPECT_EQ(text, "abc");
    EXPECT_EQ(value, 0.5);
}

TEST_P(MessagesOverStreams, areAcknowledgedByOneNumber)
{
    auto acknowledgement = messageOf({CoreTrsp::ints});
    EXPECT_TRUE(acknowledgement.setak(socket));
    EXPECT_EQ(peer.hears(8), fromHex("0400000021050000"));

    const auto answered = [&](const char* bytes) {
        peer.says(fromHex(bytes));
        try {
            acknowledgement.getak(socket, "setbd");
            return true;
        } catch (const CoreAnsx& error) {
            EXPECT_EQ(error, "setbd");
            return false;
        }
    };
    EXPECT_TRUE(answered("0400000021050000"));
    EXPECT_FALSE(answered("0400000022050000"));
    EXPECT_FALSE(answered("00000000"));
    EXPECT_TRUE(answered("0400000021050000"));

    socket.close();
    EXPECT_FALSE(answered(""));
    EXPECT_FALSE(acknowledgement.recve(socket));
}

TEST_P(MessagesOverStreams, holdZerosIfThePeerLeavesWithinAMessage)
{
    auto message = messageOf({CoreTrsp::ints, CoreTrsp::bytes});
    peer.says(fromHex("0400000007000000080000000102"));
    peer.leave();
    EXPECT_FALSE(message.recve(socket));
    EXPECT_THAT(std::string(message.getrf(0), 4) + std::string(message.getrf(1), 8), Each('\0'));
    EXPECT_FALSE(socket.ready());
}

TEST_P(MessagesOverStreams, cutOffAPeerThatAnnouncesImpossibleLengths)
{
    for (const char* announced : {"FFFFFFFF", "FFFFFF7F", "65000000"}) {
        Conversation fresh(GetParam());
        auto message = messageOf({CoreTrsp::bytes}, 100);
        fresh.peer.says(fromHex(announced));
        EXPECT_FALSE(message.recve(*fresh.socket)) << announced;
        EXPECT_TRUE(fresh.peer.isCutOff()) << announced;
    }
    auto message = messageOf({CoreTrsp::bytes}, 100);
    peer.says(fromHex("64000000") + std::string(100, 'x'));
    EXPECT_TRUE(message.recve(socket));
    EXPECT_THROW(message.setvl(0, CoreAnsx(std::string(100, 'x'))), CoreAnsx);    // no room for a final zero
}

// A peer may announce a long message that never arrives. As there can be many such peers, memory must only
// grow with the bytes that arrive.
TEST(Messages, allocateMemoryOnlyAsTheirBytesArrive)
{
    Conversation ends(CoreSckt::tcp);
    const auto pool = std::make_shared<CorePool>();
    CoreTrsp message(pool);
    message.addty(CoreTrsp::bytes);
    ends.peer.says(fromHex("00001000") + std::string(1000, 'x'));
    ends.peer.leave();
    EXPECT_FALSE(message.recve(*ends.socket));
    EXPECT_LT(pool->getxa(), 100'000);
}

TEST(Messages, numbersAreReadFromFieldsOfAnyLength)
{
    Conversation ends(CoreSckt::tcp);
    auto message = messageOf({CoreTrsp::ints});
    const struct {
        const char* field;
        long asLong;
        short asShort;
        bool asBool;
    } cases[] = {
        {"04000000FFFFFFFF", -1, -1, true},
        {"0400000001000100", 65537, 1, true},
        {"0100000080", -128, -128, true},
        {"080000000000000001000000", 4294967296, 0, true},
        {"0A00000005000000000000000707", 5, 5, true},
        {"00000000", 77, 77, true},    // a field of length 0 leaves the variable unchanged
        {"0400000000000000", 0, 0, false},
    };
    for (const auto& expected : cases) {
        ends.peer.says(fromHex(expected.field));
        ASSERT_TRUE(message.recve(*ends.socket));
        long asLong = 77;
        short asShort = 77;
        bool asBool = true;
        message.getvl(0, asLong);
        message.getvl(0, asShort);
        message.getvl(0, asBool);
        EXPECT_EQ(asLong, expected.asLong) << expected.field;
        EXPECT_EQ(asShort, expected.asShort) << expected.field;
        EXPECT_EQ(asBool, expected.asBool) << expected.field;
    }

    // The size of the last message that arrived must not change what is sent.
    message.setvl(0, -2L);
    EXPECT_TRUE(message.sendf(*ends.socket));
    EXPECT_EQ(ends.peer.hears(8), fromHex("04000000FEFFFFFF"));
}

TEST(Messages, fieldsCanChangeTheirTypeAndCount)
{
    Conversation ends(CoreSckt::tcp);
    auto message = messageOf({CoreTrsp::floats, CoreTrsp::text, CoreTrsp::bytes});
    const double samples[] = {1, 2, 3};
    message.resze(0, 3);
    message.retyp(0, CoreTrsp::doubles);
    message.setvl(0, samples, 0);
    message.setvl(1, "");
    message.resze(2, 0);
    EXPECT_EQ(message.getsz(), 28 + 5 + 4);
    EXPECT_TRUE(message.sendf(*ends.socket));
    const std::string wire = ends.peer.hears(37);
    EXPECT_EQ(wire.substr(28), fromHex("010000000000000000"));

    ends.peer.says(wire);
    ASSERT_TRUE(message.recve(*ends.socket));
    double received[2] = {};
    EXPECT_EQ(message.getvl(0, received, sizeof received), 16);
    EXPECT_THAT(received, testing::ElementsAre(1, 2));
    EXPECT_EQ(message.length(2), 0);
}

}
