#pragma once

#include <atomic>
#include <chrono>

// Recognises offline renders. Not every host reports them, but their blocks stay far ahead of real time. Live
// blocks can also be ahead for a moment, but they lose that lead again. Any thread may use `ignore` and
// `Call`; the rest is for the audio thread.
class RenderClock {
public:
    using Clock = std::chrono::steady_clock;

    // Must be called before each block of a host that doesn't report whether it renders. Returns whether it
    // seems to render. `seconds` is the block's length.
    bool outruns(double seconds, Clock::time_point now = Clock::now());
    // A render also waits for programs and servers, and must not be mistaken for live blocks after that. So
    // `skip` must be called after a wait before the block, and `end` after the block. `lost`: whether the
    // server has been lost.
    void skip(Clock::time_point now = Clock::now()) { lastBlock = now; }
    void end(bool lost, Clock::time_point now = Clock::now());
    // Ignores the time since `begin`, if it was a long wait in a render. Waits of several threads can
    // overlap. The time before `begin` still counts, as live playing can begin with a wait, too.
    void ignore(Clock::time_point begin, Clock::time_point now = Clock::now());
    // Scope guard: exists while the host sets or reads a value, on any thread. That can also mean a wait for
    // a server, which is then ignored.
    class Call {
    public:
        explicit Call(RenderClock& clock) : clock(clock) {}
        ~Call() { clock.ignore(begin); }

    private:
        RenderClock& clock;
        const Clock::time_point begin = Clock::now();
    };

    // Returns whether a block at this position begins another render, and doesn't continue the last one.
    // `position` is in samples, and `rate` in Hz.
    bool isNewRender(double position, int frames, double rate);

private:
    std::atomic<Clock::time_point> lastBlock{};    // begin of the last block, or end of a wait for that block
    std::atomic<Clock::time_point> ignored{};      // like lastBlock, plus the waits that `ignore` has ignored
    double ahead = 0;    // seconds by which the blocks were ahead of the clock at `lastBlock`
    struct {
        double begin = 0, end = 0;
    } rendered;    // begin and end of the last rendered block, in the host's sample positions
};
