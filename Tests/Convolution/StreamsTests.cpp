#include "CoreDnrm.h"
#include "CoreKrn7.h"
#include "CoreKrx7.h"
#include "CoreVcsy.h"
#include "ReferenceSound.h"

#include <functional>
#include <gtest/gtest.h>
#include <numeric>
#include <random>
#include <thread>

namespace {

using Maker = CoreKrn7::Made (*)();
using Blocks = std::function<int()>;    // the frames of the next call

Blocks always(int frames)
{
    return [=] { return frames; };
}
Blocks upTo(int most)
{
    return [most, chance = std::mt19937(7)]() mutable { return 1 + int(chance() % most); };
}

// A partitioned engine with a response for each side, fed by a host.
struct Player {
    Player(Maker make, int length, long hostBlock = 128, long step = 1024) : kernel(make())
    {
        section.pool = std::make_shared<CorePool>();
        section.step = step;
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
        kernel->process(call);
        position += frames;
    }
    double distanceToTextbook() const
    {
        return std::max(furthest(output[0], convolution(input[0], response[0])),
                        furthest(output[1], convolution(input[1], response[mono ? 0 : 1])));
    }

    CoreFflc section;
    std::unique_ptr<Kernel> kernel;
    Samples input[2], output[2], response[2];
    int position = 0;
    bool changed = true;
    bool mono = false;
};

TEST(Streams, AreTheTextbookSumForAnyBlocks)
{
    struct Case {
        Maker make;
        long hostBlock, step;
        Blocks blocks;
        int length;
    };
    const Case cases[] = {
        {CoreKrn7::ls_zb, 128, 1024, upTo(1024), 6000},     // what the host does when its loop jumps
        {CoreKrn7::ls_zl, 128, 1024, upTo(1024), 6000},     // partitions that double
        {CoreKrn7::ls_ba, 0, 1024, always(1024), 3000},     // without zero latency
        {CoreKrn7::ls_ba, 0, 1000, always(1000), 3000},     // a step that fits no transform
        {CoreKrn7::ls_zb, 128, 1024, always(128), 3000},    // whole blocks only
        {CoreKrn7::ls_zb, 64, 1000, always(33), 700},       // just above the direct sum, and a short response
        {CoreKrn7::ls_zb, 16, 256, always(1), 1},           // one sample of everything
        {CoreKrn7::ls_zb, 8192, 1024, always(480), 3000},     // a head as large as the step
        {CoreKrn7::ls_zb, 300, 20000, always(9000), 9500},    // calls beyond the largest partition
    };
    for (const Case& c : cases) {
        Player player(c.make, c.length, c.hostBlock, c.step);
        player.start();
        player.play(c.blocks);
        EXPECT_LT(player.distanceToTextbook(), 1e-9) << "case " << &c - cases;
    }
}

TEST(StreamThreads, MakeNoDifference)
{
    Player alone(CoreKrn7::ls_zb, 6000);
    alone.start();
    alone.play(upTo(1024));
    for (Maker make : {CoreKrn7::ls_z6, CoreKrn7::ls_zt, CoreKrn7::ls_z7, CoreKrn7::ls_zp, CoreKrn7::ls_zf}) {
        Player helped(make, 6000);
        helped.start();
        helped.play(upTo(1024));
        for (int side : {0, 1})
            EXPECT_EQ(alone.output[side], helped.output[side]);
    }
}
}
