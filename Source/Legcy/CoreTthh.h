#pragma once

#include "CoreSmph.h"

#include <atomic>
#include <thread>

// A thread: a subclass puts its loop into Execute.
class CoreTthr {
public:
    virtual ~CoreTthr() = default;

protected:
    virtual void start() {}    // runs first on the new thread: a place for its priority
    virtual void Execute() = 0;
};

// A thread that can be told to end. Execute polls `terminated` after every wait.
// A subclass calls Terminate and WaitFor in its own destructor, before what Execute uses is gone.
class CoreTthh : public CoreTthr {
public:
    explicit CoreTthh(bool suspended);    // false starts at once, while subclasses are still being built
    ~CoreTthh() override;                 // waits for a thread that runs; one never resumed just goes
    CoreTthh(const CoreTthh&) = delete;
    CoreTthh& operator=(const CoreTthh&) = delete;

    void Resume();    // starts a suspended thread, once
    virtual void Terminate() { terminated = true; }
    void WaitFor();    // until Execute has returned; at once when it has, or never ran

    int priority = 2;    // 0, the lowest, to 4

protected:
    void exepr();    // from Execute: applies `priority` to this thread, as far as the system lets it

    std::atomic<bool> terminated = false;

private:
    CoreSmph starting;    // guards `thread`
    std::thread thread;
    bool resumed = false;
};
