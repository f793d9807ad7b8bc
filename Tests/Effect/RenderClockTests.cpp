#include "RenderClock.h"

#include <gtest/gtest.h>

// A host plays blocks of 10 ms, and never reports whether it renders.
TEST(RenderClock, recognisesRendersByThePaceOfTheirBlocks)
{
    using namespace std::chrono_literals;
    enum Cause { breaks, loads, isLate, isLost, sets, setsTwo };
    constexpr struct {
        const char* what;
        std::chrono::milliseconds pause;    // time before the first of the blocks
        Cause cause;    // the host breaks or sets values, a program loads, or a server is late or lost
        int blocks;
        std::chrono::milliseconds pace;    // time from block to block
        bool renders;                      // expected result for the last of the blocks
    } parts[] = {
        {"live", 0ms, breaks, 1000, 10ms, false},
        {"live, but several blocks at once", 400ms, breaks, 40, 0ms, false},
        {"live, but a late server gets values from two threads", 2s, setsTwo, 1, 10ms, false},
        {"live, but values take a while, and the host catches up", 300ms, sets, 30, 0ms, false},
        {"the same again", 300ms, sets, 30, 0ms, false},
        {"live", 0ms, breaks, 1000, 10ms, false},
        {"a render", 0ms, breaks, 100, 1ms, true},
        {"a slow render", 0ms, breaks, 1000, 7ms, true},
        {"the render after a program has loaded", 10s, loads, 1, 1ms, true},
        {"the render after a late answer", 2s, isLate, 1, 1ms, true},
        {"the render after its server is lost", 390ms, isLost, 1, 30ms, true},
        {"the render after a late server has got a value", 2s, sets, 1, 30ms, true},
        {"the render after it has got one from each of two threads", 2s, setsTwo, 1, 30ms, true},
        {"live right after a render", 0ms, breaks, 300, 10ms, false},
        {"the next render", 0ms, breaks, 100, 1ms, true},
        {"live after a break", 500ms, breaks, 1, 10ms, false},
        {"one more render", 0ms, breaks, 100, 1ms, true},
        {"a break", 300ms, breaks, 0, 0ms, false},
        {"a break in which a late server gets a value", 2s, sets, 0, 0ms, false},
        {"the rest of that break", 200ms, breaks, 0, 0ms, false},
        {"live, but a late server gets a value first", 2s, sets, 1, 10ms, false},
    };
    RenderClock clock;
    RenderClock::Clock::time_point now(1h);
    for (const auto& part : parts) {
        now += part.pause;
        if (part.cause == loads)
            clock.skip(now);
        if (part.cause == setsTwo)
            clock.ignore(now - part.pause, now - part.pause / 2);
        if (part.cause == sets || part.cause == setsTwo)
            clock.ignore(now - part.pause, now);
        if (part.cause == isLate || part.cause == isLost)
            clock.end(part.cause == isLost, now);
        bool renders = false;
        for (int block = 0; block < part.blocks; ++block)
            renders = clock.outruns(0.01, now += part.pace);
        EXPECT_EQ(renders, part.renders) << part.what;
    }
}
