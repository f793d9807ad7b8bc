#pragma once

#include "CorePrcs.h"
#include "CoreTthh.h"

// Who processes what blocks bring, and when: always whole units of it. Short ones the audio thread processes
// by itself. For long ones there is a thread, where the setup asks for it, that works while the host goes on.
//
// Who processes has the processing lock, which a Pause holds, too. The audio thread takes it for that thread,
// and that gives it back when it is done.
class CorePrcs::Worker {
public:
    using Task = std::function<bool()>;

    explicit Worker(CorePrcs& processor);
    ~Worker();

    // For blocks
    void handOn(const HostBlock& pass, bool fading);    // that has just come into the rings
    bool isLate() const { return late; }    // so much that the host didn't wait: there is nothing to hear

    // With a Pause
    // To the engines and the host's blocks: how long are they, and does the thread process them?
    void fitUnits();
    long unit() const { return samples; }
    bool isEngaged() const { return engaged; }    // the thread processes
    bool neverWaits = false;                      // for the thread's end, in a render
    // By the thread, if there is one: kernels are planned by the one that runs them. False also when it
    // throws.
    bool attempt(const Task& task);

private:
    class Thread final : public CoreTthh {
    public:
        explicit Thread(CorePrcs& processor) : CoreTthh(true), processor(processor) {}
        void Terminate() override;
        void run(const Task* newTask = nullptr);    // without one it processes

        bool succeeded = false;

    private:
        void Execute() override;

        CorePrcs& processor;
        CoreTevn wake;
        const Task* task = nullptr;
    };

    void workAhead(long arrived, long waiting);
    bool takeTurn();
    void endTurn();

    CorePrcs& processor;
    ProgramRings& rings;
    std::optional<Thread> thread;
    bool engaged = false, late = false;
    long samples = 1;    // of a unit
};
