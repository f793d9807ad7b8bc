#pragma once

#include "CoreSmph.h"

#include <atomic>
#include <thread>

// A thread: a subclass puts its loop into Execute.
class CoreTthr {
public:
    virtual ~CoreTthr() = default;

protected:
    virtual void start() {}    // called first on the new thread, before Execute
    virtual void Execute() = 0;
};

// A thread that can be asked to end: Execute has to check `terminated` after every wait. A subclass has to
// call Terminate and WaitFor in its own destructor, before the members that Execute uses are gone.
class CoreTthh : public CoreTthr {
public:
    explicit CoreTthh(bool suspended);    // must be true: else the thread starts before the subclass exists
    ~CoreTthh() override;                 // ends the thread and waits for it, if it was started
    CoreTthh(const CoreTthh&) = delete;
    CoreTthh& operator=(const CoreTthh&) = delete;

    void Resume();    // starts a suspended thread; later calls do nothing
    virtual void Terminate() { terminated = true; }
    void WaitFor();    // waits until a started thread has ended

    int priority = 2;    // applied by exepr; values above 2 request real-time scheduling

protected:
    void exepr();    // applies `priority` to the calling thread, as far as the system allows it

    std::atomic<bool> terminated = false;

private:
    CoreSmph starting;    // guards `thread`
    std::thread thread;
    bool resumed = false;
};
