#include "CoreDnrm.h"
#include "CorePrcs.h"

void CorePrcs::Worker::run(const Task* newTask)
{
    task = newTask;
    wake.SetEvent();
}

void CorePrcs::Worker::Terminate()
{
    CoreTthh::Terminate();
    wake.SetEvent();
}

void CorePrcs::Worker::Execute()
{
    const Task process = [this] {
        const CoreDnrm quiet;
        processor.prcss();
        return true;
    };
    constexpr int hour = 3'600'000;    // in milliseconds: nobody wakes it for nothing
    while (!terminated) {
        if (wake.WaitFor(hour) != CoreTevn::iCwrsignaled || terminated)
            continue;
        succeeded = attempt(task ? *task : process);
        processor.processingLock.relse();
    }
    CoreLog_::debug("CorePrcs thread died", 0, 7);
}

bool CorePrcs::attempt(const Task& task)
try {
    return task();
} catch (...) {    // there is no memory for a plan
    return false;
}

// Kernels are planned by the thread that runs them.
bool CorePrcs::byWorker(const Task& task)
{
    if (!worker)
        return attempt(task);
    worker->run(&task);
    processingLock.locks();
    return worker->succeeded;
}
