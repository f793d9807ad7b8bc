#include "CoreDnrm.h"
#include "CoreKrn7.h"
#include "CoreKrx7.h"
#include "CoreVcsy.h"
#include "ReferenceSound.h"
#include "Soon.h"

#include <filesystem>
#include <functional>
#include <gmock/gmock.h>
#include <numeric>
#include <random>
#include <thread>

namespace {

constexpr double exact = 1e-14;    // tolerance, as a share of the loudest sample

using Maker = CoreKrn7::Made (*)();
using Blocks = std::function<int()>;    // returns the number of frames of the next call

Blocks always(int frames)
{
    return [=] { return frames; };
}
Blocks upTo(int most)
{
    return [most, chance = std::mt19937(7)]() mutable { return 1 + int(chance() % most); };
}

// Plays sound through a partitioned kernel, in blocks like a host's. Each channel has noise as its input, and
// a response of its own.
struct Player {
    Player(Maker make, int length, long hostBlock = 128, long longestCall = 1024) : kernel(make())
    {
        section.pool = pool;
        section.syncSlots = &slots;
        section.longestCall = longestCall;
        section.secondLength = length;
        section.hostBlock = hostBlock;
        section.zeroLatencyAllowed = true;
        for (int side : {0, 1}) {
            response[side] = reverb(2 + side, length);
            input[side] = noise(1 + 4 * side, 20000);
            output[side].resize(input[side].size());
        }
    }
    void start() { ASSERT_TRUE(kernel->init(section)); }

    void play(const Blocks& blocks, int until = 20000)
    {
        CoreDnrm quiet;
        while (position < until)
            call(std::min(blocks(), until - position));
    }
    void call(int frames)
    {
        CoreFfxt call;
        call.input = Stereo{input[0].data(), input[1].data()} + position;
        call.output = Stereo{output[0].data(), output[1].data()} + position;
        call.response = {response[0].data(), response[1].data()};
        call.frames = frames;
        call.responseChanged = &changed;
        call.mono = mono;
        call.offline = offline;
        call.callOfPiece = callOfPiece;
        kernel->process(call);
        position += frames;
    }
    double distanceToTextbook() const
    {
        return std::max(deviation(output[0], convolution(input[0], response[0])),
                        deviation(output[1], convolution(input[1], response[mono ? 0 : 1])));
    }

    CoreSptr<CorePool> pool = std::make_shared<CorePool>();
    CoreVcsy slots{pool, SyncRange::iCslots};
    CoreFflc section;
    std::unique_ptr<Kernel> kernel;
    Samples input[2], output[2], response[2];
    int position = 0;
    bool changed = true;
    bool mono = false;
    bool offline = false;
    short callOfPiece = 0;
};

TEST(Streams, partitionsGrowFromTheHostsBlockAlongTheResponse)
{
    struct Case {
        long hostBlock, longestCall, length;
        std::vector<const char*> names;
    };
    const Case cases[] = {
        {128, 1024, 6000, {"00000128N", "00000128Z", "00000512T"}},
        {16, 1024, 6000, {"00001024T", "00001024Z"}},
        {1024, 20000, 96000, {"00001024N", "00001024Z", "00008192T"}},
        {64, 1000, 96000, {"00000064N", "00000064Z", "00000512N", "00002048N", "00008192T"}},
        {512, 512, 20000, {"00000512N", "00000512Z", "00002048T"}},
    };
    for (const Case& c : cases) {
        CoreFflc section;
        section.pool = std::make_shared<CorePool>();
        section.hostBlock = c.hostBlock;
        section.longestCall = c.longestCall;
        section.secondLength = c.length;
        section.zeroLatencyAllowed = true;
        const CoreFrtp front(section, {CoreFrti::inTheCall, true, CoreFrtp::threadAtRest});
        EXPECT_THAT(front.getnm(), testing::ElementsAreArray(c.names));
    }
}

TEST(Streams, convolveLikeTheTextbookForAnyBlocks)
{
    struct Case {
        Maker make;
        long hostBlock, longestCall;    // length of the host's blocks; most samples in one call
        Blocks blocks;
        int length;
    };
    const Case cases[] = {
        {CoreKrn7::ls_zb, 128, 1024, upTo(1024), 6000},    // blocks of changing length, as when a host loops
        {CoreKrn7::ls_zb, 128, 256, upTo(256), 17000},     // partitions larger than `longestCall`
        {CoreKrn7::ls_zl, 64, 2048, upTo(2048), 6000},
        {CoreKrn7::ls_zb, 32, 512, always(32), 19000},        // work that is spread over several calls
        {CoreKrn7::ls_ba, 0, 1024, always(1024), 3000},       // an algorithm that has latency
        {CoreKrn7::ls_ba, 0, 1000, always(1000), 3000},       // `longestCall` isn't a power of two
        {CoreKrn7::ls_zb, 128, 1024, always(128), 3000},      // each call is a whole block of the host
        {CoreKrn7::ls_zb, 64, 1000, always(33), 700},         // blocks too long to be convolved directly
        {CoreKrn7::ls_zb, 16, 256, always(1), 1},             // blocks and a response of one sample
        {CoreKrn7::ls_zb, 8192, 1024, always(480), 3000},     // the smallest partition has 1024 samples
        {CoreKrn7::ls_zb, 300, 20000, always(9000), 9500},    // calls longer than the largest partition
    };
    for (const Case& c : cases) {
        Player player(c.make, c.length, c.hostBlock, c.longestCall);
        player.start();
        player.play(c.blocks);
        EXPECT_LT(player.distanceToTextbook(), exact) << "case " << &c - cases;
    }
}

TEST(StreamThreads, giveTheSameSamplesAsOneThreadAlone)
{
    Player alone(CoreKrn7::ls_zb, 17000);
    alone.start();
    alone.play(upTo(1024));
    for (Maker make : {CoreKrn7::ls_z6, CoreKrn7::ls_zt, CoreKrn7::ls_z7, CoreKrn7::ls_zp, CoreKrn7::ls_zf}) {
        Player helped(make, 17000);
        helped.start();
        helped.play(upTo(1024));
        for (int side : {0, 1})
            EXPECT_EQ(alone.output[side], helped.output[side]);
    }
}

TEST(Streams, letEachBlockFinishWithTheResponseItBeganWith)
{
    for (const bool synchronised : {false, true}) {    // with a sync slot, offline calls wait for a thread
        Player player(CoreKrn7::ls_zb, 3000);
        const Samples same = {1};
        player.slots.put__(0, -1, same.data(), same.data(), 1, 0, 1.0, false);
        player.section.sync = synchronised ? SyncRange(0, 0) : SyncRange();
        player.offline = synchronised;
        player.start();
        const Samples before = player.response[0], after = reverb(9, 3000);
        constexpr int change = 8 * 1024;    // blocks of every partition size begin here
        player.play(always(128), change);
        player.response[0] = after;
        player.changed = true;
        player.play(always(128));

        Samples early = player.input[0], late = player.input[0];
        std::fill(early.begin() + change, early.end(), 0.0);
        std::fill(late.begin(), late.begin() + change, 0.0);
        Samples expected = convolution(early, before);
        std::ranges::transform(expected, convolution(late, after), expected.begin(), std::plus());
        EXPECT_LT(deviation(player.output[0], expected), exact) << synchronised;
    }
}

// If responses only change between the kernel's longest blocks, the kernel needs less memory for them.
TEST(Streams, needLessMemoryIfResponsesOnlyChangeBetweenBlocks)
{
    constexpr int length = 5000;
    long memory[2];
    for (const bool between : {false, true}) {
        Player player(CoreKrn7::ls_zb, length, 64, 256);
        player.section.changesBetweenBlocks = between;
        player.start();
        memory[between] = player.pool->getma();

        Samples expected(20000);
        for (int change = 0; player.position < 20000; ++change) {
            player.response[0] = reverb(change, length);
            player.changed = true;
            const int begin = player.position;
            do {
                const long left = player.kernel->untilBlock();
                player.call(std::min({40, left > 0 ? int(left) : 40, 20000 - player.position}));
            } while (player.kernel->untilBlock() > 0 && player.position < 20000);

            Samples heard(&player.input[0][begin], &player.input[0][player.position]);
            heard.resize(std::min(heard.size() + length, expected.size() - begin));
            const Samples sound = convolution(heard, player.response[0]);
            std::transform(sound.begin(), sound.end(), expected.begin() + begin, expected.begin() + begin,
                           std::plus());
        }
        EXPECT_LT(deviation(player.output[0], expected), exact) << between;
    }
    EXPECT_LT(memory[true], memory[false] * 2 / 3);
}

// Another chain may lock a sync slot while it writes a response. Calls must not wait for the lock, and must
// continue with the old response.
TEST(StreamThreads, keepNoCallWaitingForALockedSyncSlot)
{
    Player player(CoreKrn7::ls_zb, 2000);
    const Samples same = {1};
    player.slots.put__(0, -1, same.data(), same.data(), 1, 0, 1.0, false);
    player.section.sync = {0, 0};
    player.start();
    player.play(always(128), 128);

    ASSERT_TRUE(player.slots.begin(0));
    const Samples before = player.response[0];
    player.response[0] = reverb(9, 2000);
    player.changed = true;
    player.play(always(128));
    player.slots.end__(0);
    EXPECT_LT(deviation(player.output[0], convolution(player.input[0], before)), exact);
}

TEST(StreamThreads, endUpWithTheLatestOfManyResponses)
{
    for (Maker make : {CoreKrn7::ls_zb, CoreKrn7::ls_z6, CoreKrn7::ls_zp, CoreKrn7::ls_zl}) {
        Player player(make, 2000);
        const Samples impulse = {0, 1};
        player.slots.put__(3, -1, impulse.data(), impulse.data(), 2, 1, 1.0, false);
        player.section.sync = {2, 3};
        player.start();

        const Samples last = player.response[0];
        for (int i = 0; player.position < 10000; ++i) {
            player.response[0] = reverb(i, 2000);
            player.changed = true;
            player.play(upTo(300), player.position + 100);
        }
        player.response[0] = last;
        player.changed = true;

        std::ranges::fill(player.input[0], 0.0);
        player.input[0][10000] = 1;
        double distance = 1;
        soon([&] {    // waits for the kernel's threads
            player.kernel->clear(false);
            player.position = 10000;
            player.play(always(100), 12000);
            distance = deviation(Samples(&player.output[0][10000], &player.output[0][12000]), last);
            return distance < exact;
        });
        EXPECT_LT(distance, exact);
    }
}

TEST(StreamThreads, endWithTheirKernelWhateverTheyDo)
{
    const auto threads = [] {
        return std::distance(std::filesystem::directory_iterator("/proc/self/task"), {});
    };
    std::thread([] {}).join();    // the thread sanitizer starts its own thread with the first one
    const auto before = threads();
    for (int cycle = 0; cycle < 50; ++cycle) {
        Player player(cycle % 2 ? CoreKrn7::ls_zp : CoreKrn7::ls_zf, 1000);
        player.slots.put__(0, -1, player.response[0].data(), player.response[1].data(), 1000, 0, 1.0, false);
        player.section.sync = {0, 0};
        player.start();
        for (int call = 0; call < 3 + cycle % 5; ++call) {
            player.changed = true;
            player.call(1024);
        }
    }
    // The system still lists an ended thread for a moment.
    EXPECT_TRUE(soon([&] { return threads() == before; }));
}

TEST(Streams, convolveTheResponseWithTheSyncSlots)
{
    for (bool offsetsCount : {true, false}) {
        Player player(CoreKrn7::ls_zb, 1024);
        Samples element(1024);
        element[300] = 1;
        player.slots.put__(0, -1, element.data(), element.data(), 1024, 300, 1.0, false);
        player.slots.setso(offsetsCount);
        player.section.sync = {0, 0};
        player.start();

        Samples expected(20000);
        expected[offsetsCount ? 10 : 310] = 1;
        for (int side : {0, 1}) {
            player.response[side].assign(1024, 0.0);
            player.response[side][10] = 1;
            player.input[side].assign(20000, 0.0);
            player.input[side][0] = 1;
        }
        player.play(upTo(1024));
        EXPECT_LT(deviation(player.output[0], expected), exact);
        EXPECT_LT(deviation(player.output[1], expected), exact);
    }
}

TEST(Streams, playTheLeftResponseOnBothSidesWhenMono)
{
    Player player(CoreKrn7::ls_zb, 3000);
    player.mono = true;
    player.start();
    player.play(upTo(1024));
    EXPECT_LT(player.distanceToTextbook(), exact);
}

TEST(Streams, clearForgetsTheSoundAndOnRequestTheResponse)
{
    Player player(CoreKrn7::ls_zb, 3000);
    player.start();
    player.play(upTo(300), 9000);
    player.kernel->clear(false);
    for (int side : {0, 1})
        std::fill_n(player.input[side].begin(), 9000, 0.0);
    player.play(upTo(300));
    for (int side : {0, 1})
        std::fill_n(player.output[side].begin(), 9000, 0.0);
    EXPECT_LT(player.distanceToTextbook(), exact);

    player.kernel->clear(true);
    player.position = 0;
    player.play(upTo(300));
    EXPECT_EQ(player.output[0], Samples(20000));
}

TEST(Streams, sumTheirOutputInAGroup)
{
    const std::pair<GroupRole, Maker> group[] = {{GroupRole::first, CoreKrn7::ls_zb},
                                                 {GroupRole::middle, CoreKrn7::ls_z6},
                                                 {GroupRole::last, CoreKrn7::ls_z7}};
    std::vector<std::unique_ptr<Player>> players;
    constexpr int callsPerPiece = 3;
    CoreSptr<void> groupSum;
    Samples expected(20000), sum(20000);
    for (auto& [role, make] : group) {
        auto& player = *players.emplace_back(std::make_unique<Player>(make, 3000));
        player.start();
        player.response[0] = reverb(20 + players.size(), 3000);
        EXPECT_EQ(player.kernel->groupKey(), players[0]->kernel->groupKey());
        ASSERT_TRUE(player.kernel->join(role, groupSum, callsPerPiece * player.kernel->groupKey()));
        std::ranges::transform(expected, convolution(player.input[0], player.response[0]), expected.begin(),
                               std::plus());
    }

    CoreDnrm quiet;
    for (const Blocks pieces = upTo(callsPerPiece * 1024); players[0]->position < 20000;) {
        const int end = std::min(players[0]->position + pieces(), 20000);
        for (auto& player : players)
            for (player->callOfPiece = 0; player->position < end; ++player->callOfPiece)
                player->call(std::min(1024, end - player->position));
    }
    for (auto& player : players)
        std::ranges::transform(sum, player->output[0], sum.begin(), std::plus());
    EXPECT_LT(deviation(sum, expected), exact);
}
}
