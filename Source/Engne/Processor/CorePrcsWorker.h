#pragma once

#include "CorePrcs.h"
#include "CoreTthh.h"

// Decides which thread processes the input, and when. The input is divided into quanta of equal length. The
// audio thread processes them itself, or a worker thread does this while the host continues: fitQuantum
// decides.
//
// If there is a worker thread, the audio thread locks processingLock for each quantum, and the thread that
// has processed the quantum unlocks it. A Pause needs the same lock, so it waits for the quantum.
class CorePrcs::Worker {
public:
    using Task = std::function<bool()>;

    explicit Worker(CorePrcs& processor);
    ~Worker();

    // For the audio thread. Call handOn when a part of a block is in the input ring. It processes the quanta
    // that are now complete, or passes them to the worker thread.
    void handOn(const HostBlock& part, bool fading);

    // Callers of fitQuantum and attempt must hold a Pause

    // Sets the length of a quantum, and whether the worker thread is used. Call this after the algorithms or
    // the host's block size have changed.
    void fitQuantum();
    bool isEngaged() const { return engaged; }    // returns whether the worker thread processes the quanta
    bool neverWaits = false;                      // whether offline renders continue while the worker works
    // Runs a task on the worker thread, if there is one, so that GPU kernels are planned on the thread that
    // runs them. Returns what the task returns, or false if the task throws.
    bool attempt(const Task& task);

private:
    class Thread final : public CoreTthh {
    public:
        explicit Thread(CorePrcs& processor) : CoreTthh(true), processor(processor) {}
        void Terminate() override;
        void run(const Task* newTask = nullptr);    // runs `newTask` on the thread; if null, Processing::run

        CoreSmph taskEnded{0};    // released when a task has ended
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
    ProgramPath& programPath;
    std::optional<Thread> thread;
    bool engaged = false;
};
