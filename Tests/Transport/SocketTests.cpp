#include "CoreTrsp.h"
#include "Deployment.h"
#include "RawPeer.h"
#include "TemporaryFolder.h"

#include <fstream>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>

namespace {

namespace fs = std::filesystem;

const std::string greeting("VORLAN03", 9);

long openDescriptors()
{
    return std::distance(fs::directory_iterator("/proc/self/fd"), fs::directory_iterator());
}

long millisecondsOf(auto work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::ceil<std::chrono::milliseconds>(std::chrono::steady_clock::now() - start).count();
}

TEST(Sockets, theKindFollowsFromTheAddress)
{
    EXPECT_EQ(CoreSckt::trsla(" . "), CoreSckt::local);
    EXPECT_EQ(CoreSckt::trsla("192.0.2.7"), CoreSckt::tcp);
    EXPECT_EQ(CoreSckt::trsla(""), CoreSckt::tcp);
}

TEST(Sockets, aPipeOpensButCannotConnect)
{
    CoreSckt pipe(CoreSckt::pipe);
    EXPECT_TRUE(pipe.open_(1) && pipe.bind_());
    EXPECT_FALSE(pipe.listn(1) || pipe.accpt() || pipe.cnnct(1, ".") || pipe.msend() || pipe.mrcve());
    EXPECT_EQ(pipe.recve(), 0);
}

TEST(Sockets, aFullBufferIsSentBeforeMoreBytesAreAdded)
{
    Conversation ends(CoreSckt::tcp);
    const std::string block(1500, 'x');
    ends.socket->send_(block.data(), 1500);
    EXPECT_EQ(ends.peer.hears(1024), fromHex("DC050000") + std::string(1020, 'x'));
    EXPECT_EQ(ends.peer.hearsNow(), "");
    EXPECT_TRUE(ends.socket->lflsh());
    EXPECT_EQ(ends.peer.hears(480), std::string(480, 'x'));

    ends.socket->send_(nullptr, 0);
    ends.socket->lsetb(2000);    // sends the buffered bytes before it replaces the buffer
    EXPECT_EQ(ends.peer.hears(4), fromHex("00000000"));
    ends.socket->send_(block.data(), 1500);
    EXPECT_EQ(ends.peer.hearsNow(), "");
    ends.socket->lsetb(1024);
    EXPECT_EQ(ends.peer.hears(1504).size(), 1504u);
}

TEST(Sockets, aFramedReadStaysInsideItsBuffer)
{
    Conversation ends(CoreSckt::tcp);
    char buffer[4] = {};
    ends.peer.says(fromHex("03000000616263") + "xy" + fromHex("00000000") + fromHex("05000000") + "abcde");
    EXPECT_EQ(ends.socket->recve(buffer, 0, 4), 3);
    EXPECT_EQ(ends.socket->recve(buffer, 2), 2);
    EXPECT_STREQ(buffer, "xyc");
    EXPECT_EQ(ends.socket->recve(buffer, 0, 4), 0);
    EXPECT_EQ(ends.socket->recve(buffer, 0, 4), -1);
    EXPECT_STREQ(buffer, "xyc");
    EXPECT_EQ(ends.socket->recve(buffer, 0, 4), 0);    // the connection is closed
    EXPECT_TRUE(ends.peer.isCutOff());
}

TEST(Sockets, onlyTheRightGreetingIsAnswered)
{
    for (const int kind : {CoreSckt::tcp, CoreSckt::local}) {
        Conversation friendly(kind);
        friendly.peer.says(greeting);
        EXPECT_TRUE(friendly.socket->mrcve() && friendly.socket->msend());
        EXPECT_EQ(friendly.peer.hears(9), greeting);

        Conversation strange(kind);
        strange.peer.says("VORLAN04 and more");
        EXPECT_FALSE(strange.socket->mrcve());
        EXPECT_FALSE(strange.socket->msend());
        EXPECT_TRUE(strange.peer.isCutOff());
    }
}

TEST(Sockets, waitingForASilentPeerEndsInTime)
{
    constexpr int limit = 50;
    constexpr int latest = 2000;
    const auto withLimits = [](Conversation& ends) -> CoreSckt& {
        ends.socket->limits = {limit, limit, limit};
        return *ends.socket;
    };
    CoreTrsp message(std::make_shared<CorePool>());
    message.addty(CoreTrsp::ints);

    Conversation silent(CoreSckt::tcp);
    EXPECT_LT(millisecondsOf([&] { EXPECT_FALSE(withLimits(silent).mrcve()); }), latest);
    EXPECT_FALSE(silent.socket->ready());

    // A time-out between two messages loses nothing: the next message still arrives.
    Conversation slow(CoreSckt::tcp);
    EXPECT_LT(millisecondsOf([&] { EXPECT_FALSE(message.recve(withLimits(slow))); }), latest);
    slow.peer.says(fromHex("0400000007000000"));
    EXPECT_TRUE(message.recve(*slow.socket));

    // A peer that stops within a message is cut off.
    Conversation stopped(CoreSckt::tcp);
    stopped.peer.says(fromHex("04000000"));
    EXPECT_LT(millisecondsOf([&] { EXPECT_FALSE(message.recve(withLimits(stopped))); }), latest);
    EXPECT_TRUE(stopped.peer.isCutOff());

    Conversation deaf(CoreSckt::local);
    const std::string block(10'000'000, 'x');
    EXPECT_LT(millisecondsOf([&] { withLimits(deaf).send_(block.data(), 10'000'000); }), latest);
    EXPECT_FALSE(deaf.socket->lflsh());
    deaf.socket->send_("more", 4);
    EXPECT_FALSE(deaf.socket->lflsh());    // fails until the socket is opened again
    EXPECT_TRUE(deaf.socket->open_(portFor(CoreSckt::local)));
    EXPECT_TRUE(deaf.socket->lflsh());
}

TEST(Sockets, aPeerWhoseMachineVanishesIsNoticed)
{
    CoreSckt server(CoreSckt::tcp);
    server.limits.unanswered = 100;
    ASSERT_TRUE(server.open_(0) && server.bind_() && server.listn(1));
    RawPeer peer(CoreSckt::tcp, server.port());
    const auto socket = server.accpt();
    ASSERT_TRUE(socket);
    peer.vanish();
    socket->limits.message = 5000;
    const std::string request(100'000, ' ');
    socket->send_(request.data(), 100'000);
    EXPECT_TRUE(socket->lflsh());
    EXPECT_EQ(socket->recve(), -1);
    EXPECT_FALSE(socket->ready());    // the system gave up, not the limit of 5 seconds
}

TEST(SocketsThreads, aPeerThatSendsTooSlowlyIsCutOff)
{
    Conversation ends(CoreSckt::tcp);
    ends.socket->limits = {100, 100, 100};
    std::atomic<bool> done = false;
    std::thread dripping([&] {
        while (!done) {
            ends.peer.says("x");
            std::this_thread::sleep_for(std::chrono::milliseconds(5));    // all bytes would take 50 s
        }
    });
    std::string block(10'000, ' ');
    EXPECT_LT(millisecondsOf([&] { EXPECT_EQ(ends.socket->recve(block.data(), 10'000), -1); }), 20'000);
    done = true;
    dripping.join();
}

TEST(SocketsThreads, closingASocketEndsAllWaitsForIt)
{
    const long before = openDescriptors();
    const auto closedInTime = [](CoreSckt& socket, auto wait) {
        std::atomic<bool> returned = false;
        std::thread waiting([&] {
            wait();
            returned = true;
        });
        std::this_thread::sleep_for(std::chrono::milliseconds(30));    // it must not return by itself
        EXPECT_FALSE(returned);
        socket.close();
        waiting.join();
    };
    for (const int kind : {CoreSckt::tcp, CoreSckt::local}) {
        Conversation ends(kind);
        char buffer[10];
        closedInTime(*ends.socket, [&] { EXPECT_LE(ends.socket->recve(), 0); });
        closedInTime(ends.listener.socket, [&] { EXPECT_FALSE(ends.listener.socket.accpt()); });
        EXPECT_EQ(ends.socket->recve(buffer, 10), 0);
    }
    for (const int kind : {CoreSckt::datagrams, CoreSckt::broadcast}) {
        Listener listener(kind);
        char* bytes = nullptr;
        int count = 0;
        closedInTime(listener.socket, [&] { EXPECT_FALSE(listener.socket.accpt(&bytes, count)); });
        EXPECT_TRUE(listener.socket.open_(0) && listener.socket.bind_());
        closedInTime(listener.socket, [&] { EXPECT_FALSE(listener.socket.accpt()); });
        EXPECT_TRUE(listener.socket.open_(0) && listener.socket.bind_());
        closedInTime(listener.socket, [&] { EXPECT_LE(listener.socket.recve(), 0); });
    }
    EXPECT_EQ(openDescriptors(), before);
}

TEST(Sockets, tcpListensOnlyAtTheGivenAddress)
{
    const CoreAnsx own = CoreSckl::gethi("0");
    const auto reached = [](const CoreAnsx& bound, const CoreAnsx& address) {
        CoreSckt server(CoreSckt::tcp);
        EXPECT_TRUE(server.open_(0) && server.bind_(bound) && server.listn(1)) << bound.c_str();
        CoreSckt client(CoreSckt::tcp);
        return client.open_(0) && client.cnnct(server.port(), address);
    };
    EXPECT_TRUE(reached("", "127.0.0.1"));
    EXPECT_TRUE(reached("0", "127.0.0.1"));
    EXPECT_TRUE(reached("localhost", "127.0.0.1"));
    EXPECT_TRUE(reached("0.0.0.0", own));
    if (!(own == "127.0.0.1")) {
        // Another program may listen on the same port of the other address, so there are three attempts.
        const auto isReached = [&](const CoreAnsx& bound, const CoreAnsx& address) {
            return reached(bound, address) && reached(bound, address) && reached(bound, address);
        };
        EXPECT_FALSE(isReached("", own));
        EXPECT_FALSE(isReached(own, "127.0.0.1"));
    }

    CoreSckt server(CoreSckt::tcp);
    EXPECT_TRUE(server.open_(0));
    EXPECT_FALSE(server.bind_("no such host.invalid"));
    EXPECT_EQ(CoreSckl::gethi("no such host.invalid"), "");
}

TEST(Sockets, localSocketsAreForOneUser)
{
    const int port = portFor(CoreSckt::local);
    const std::string path = localPath(port);
    std::ofstream(path) << "left behind";
    CoreSckt server(CoreSckt::local);
    ASSERT_TRUE(server.open_(port));
    EXPECT_FALSE(fs::exists(path));
    ASSERT_TRUE(server.bind_() && server.listn(5));
    EXPECT_EQ(fs::status(path).permissions(), fs::perms::owner_read | fs::perms::owner_write);

    // A second server leaves the first one's socket alone, but takes it over once the first server has ended.
    CoreSckt second(CoreSckt::local);
    EXPECT_FALSE(second.open_(port) && second.bind_());
    EXPECT_TRUE(server.accpt());    // the connection by which the second server has tested the first
    CoreSckt client(CoreSckt::local);
    EXPECT_TRUE(client.open_(0) && client.cnnct(port, "."));
    EXPECT_EQ(client.peer().user, static_cast<int>(::geteuid()));
    EXPECT_EQ(server.accpt()->peer().user, static_cast<int>(::geteuid()));
    server.close();
    EXPECT_TRUE(second.open_(port) && second.bind_() && second.listn(5));

    if (::geteuid() == 0) {    // only root can become another user
        const pid_t stranger = ::fork();
        if (stranger == 0) {
            const bool connected = ::chmod(path.c_str(), 0666) == 0 && ::seteuid(65534) == 0 &&
                                   client.open_(0) && client.cnnct(port, ".");
            ::_exit(connected);    // must fail, as the server runs as another user
        }
        int status = 0;
        ::waitpid(stranger, &status, 0);
        EXPECT_EQ(status, 0);
        EXPECT_FALSE(second.accpt());
    }

    // A server removes its file when it ends, but not a newer server's. Clients remove nothing.
    fs::remove(path);
    ASSERT_TRUE(server.open_(port) && server.bind_() && server.listn(5));
    EXPECT_TRUE(client.open_(0) && client.cnnct(port, ".") && server.accpt());
    client.close();
    second.close();
    EXPECT_TRUE(fs::exists(path));
    server.close();
    EXPECT_FALSE(fs::exists(path)) << "another user's server couldn't remove it";
}

TEST(Sockets, datagramsArriveCutTo1024Bytes)
{
    CoreSckt receiver(CoreSckt::broadcast);
    CoreSckt sender(CoreSckt::broadcast);
    ASSERT_TRUE(receiver.open_(0) && receiver.bind_() && receiver.listn(5) && sender.open_(0));
    std::string sent(1500, 'x');
    char* bytes = nullptr;
    int count = 0;
    EXPECT_EQ(sender.cnnct(receiver.port(), "127.0.0.1", sent.data(), 1500), 1500);
    EXPECT_TRUE(receiver.accpt(&bytes, count));
    EXPECT_EQ(std::string(bytes, count), std::string(1024, 'x'));
    EXPECT_EQ(receiver.peer().address, "127.0.0.1");
    EXPECT_EQ(receiver.peer().port, sender.port());

    receiver.limits.message = 20;
    EXPECT_FALSE(receiver.accpt(&bytes, count));
    sender.close();
    EXPECT_EQ(sender.cnnct(receiver.port(), "127.0.0.1", sent.data(), 1), -1);
}

}
