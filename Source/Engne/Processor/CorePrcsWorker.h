#pragma once

#include "CorePrcs.h"
#include "CoreTthh.h"

// Decides which thread processes the input, and when. The input is processed in units of equal length. The
// audio thread processes them itself, or has a worker thread do so while the host goes on: fitUnits decides.
//
// If there is a worker thread, the audio thread takes the processing lock for each unit, as a Pause does. The
// thread that has processed the unit releases this lock.
class CorePrcs::Worker {
public:
    using Task = std::function<bool()>;

    explicit Worker(CorePrcs& processor);
    ~Worker();

    // For the audio thread. handOn is called when a part of a block has come in, and processes the units that
    // are complete now, or has the worker thread process them.
    void handOn(const HostBlock& pass, bool fading);
    bool isLate() const { return late; }    // returns whether the thread is so late that there is no output

    // Callers of fitUnits and attempt hold a Pause

    // Fits the length of a unit to the engines and the host's blocks, and decides whether the worker thread
    // is used.
    void fitUnits();
    long unit() const { return samples; }         // returns the length of a unit, in samples
    bool isEngaged() const { return engaged; }    // returns whether the worker thread processes the units
    bool neverWaits = false;                      // renders go on while the thread processes a unit
    // Runs a task on the worker thread, if there is one, so that one thread plans and plays the GPU's
    // kernels. Returns what the task returns, or false if the task throws.
    bool attempt(const Task& task);

private:
    class Thread final : public CoreTthh {
    public:
        explicit Thread(CorePrcs& processor) : CoreTthh(true), processor(processor) {}
        void Terminate() override;
        void run(const Task* newTask = nullptr);    // wakes the thread for a task; without one, for a unit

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
    long samples = 1;    // length of a unit
};
