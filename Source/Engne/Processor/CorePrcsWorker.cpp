#include "CorePrcsWorker.h"

#include "CoreDnrm.h"
#include "CorePrcsConvolution.h"
#include "CorePrcsProcessing.h"

namespace {

bool succeeds(const std::function<bool()>& task)
try {
    return task();
} catch (...) {    // for example, no memory for a kernel
    return false;
}

}

CorePrcs::Worker::Worker(CorePrcs& processor) : processor(processor), programPath(processor.programPath)
{
    if (processor.setup.threaded)
        thread.emplace(processor).Resume();
}

CorePrcs::Worker::~Worker()
{
    if (!thread)
        return;
    thread->Terminate();
    thread->WaitFor();
}

void CorePrcs::Worker::fitQuantum()
{
    const ProcessorSetup& setup = processor.setup;
    const Convolution& convolution = *processor.convolution;
    const long piece = convolution.piece();
    engaged = thread && (convolution.needsWorker() ||
                         piece > (setup.autoThread ? processor.hostFrames : setup.threadsMinimum));
    programPath.quantum = setup.zeroLatency ? 1 : engaged ? setup.dspBuffer : piece;
}

// The audio thread

void CorePrcs::Worker::handOn(const HostBlock& part, bool fading)
{
    ProgramRings& rings = programPath.rings;
    const long quantum = programPath.quantum;
    const long waiting = rings.next + rings.delay + part.frames - rings.handedOn;
    long frames = waiting - waiting % quantum;
    if (frames == 0)
        workAhead(part.frames, waiting);
    if (frames == 0 || programPath.road.disabled || !takeTurn())
        return;
    if (std::exchange(programPath.late, false)) {    // the worker was late: process only the last quantum
        rings.output.clear();
        rings.handedOn += frames - quantum;
        frames = quantum;
    }

    ProgramRate& rate = processor.programRate;
    processor.processing->take({.begin = std::exchange(rings.handedOn, rings.handedOn + frames),
                                .frames = frames,
                                .arrived = engaged ? frames : part.frames,
                                .gains = programPath.gains,
                                .periods = rate.periods(),
                                .sideChain = programPath.hasSideChain(part),
                                .fading = fading,
                                .offline = part.level == HostBlock::offline,
                                .tempo = processor.tempo});
    if (rate.takeChange()) {
        processor.notices.newPeriod = rate.periods().program;
        processor.attention.SetEvent();
    }

    if (engaged) {
        thread->run();
        // An offline render waits until the quantum is processed. Otherwise, the host's next changes could
        // already affect this quantum, and repeated renders would differ.
        if (processor.renders && !neverWaits && takeTurn())
            endTurn();
        return;
    }
    processor.processing->run();
    endTurn();
}

// If a quantum needs several blocks of the host, does some of its work before the last block arrives.
void CorePrcs::Worker::workAhead(long arrived, long waiting)
{
    if (programPath.road.disabled || engaged || !takeTurn())
        return;
    processor.processing->workAhead(arrived, waiting);
    endTurn();
}

// Waits until the worker thread has processed the previous quantum, and takes the processing lock. Returns
// false if this takes too long. The output is then silent, so that the host doesn't have to wait.
bool CorePrcs::Worker::takeTurn()
{
    if (!thread)
        return true;
    const long shortest = processor.renders ? 60'000 : 500;    // milliseconds; long enough for a busy machine
    const long longest = std::max(3000 * programPath.rings.delay / processor.rate, shortest);
    const int patience = programPath.late ? 0 : static_cast<int>(longest);
    CoreSmph& lock = processor.processingLock;
    const bool free = patience > 0 ? lock.locks(patience) : lock.locka();
    programPath.late = programPath.late || !free;
    return free;
}

void CorePrcs::Worker::endTurn()
{
    if (thread)
        processor.processingLock.relse();
}

// The worker thread

bool CorePrcs::Worker::attempt(const Task& task)
{
    if (!thread)
        return succeeds(task);
    thread->run(&task);
    thread->taskEnded.locks();
    return thread->succeeded;
}

void CorePrcs::Worker::Thread::run(const Task* newTask)
{
    task = newTask;
    wake.SetEvent();
}

void CorePrcs::Worker::Thread::Terminate()
{
    CoreTthh::Terminate();
    wake.SetEvent();
}

void CorePrcs::Worker::Thread::Execute()
{
    const Task process = [this] {
        const CoreDnrm quiet;
        processor.processing->run();
        return true;
    };
    constexpr int hour = 3'600'000;    // milliseconds; new work wakes the thread earlier
    while (!terminated) {
        if (wake.WaitFor(hour) != CoreTevn::iCwrsignaled || terminated)
            continue;
        succeeded = succeeds(task ? *task : process);
        (task ? taskEnded : processor.processingLock).relse();
    }
    CoreLog_::debug("CorePrcs thread died", 0, 7);
}
