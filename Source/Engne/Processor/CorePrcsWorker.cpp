#include "CoreDnrm.h"
#include "CorePrcs.h"

// The worker runs one command at a time. Whoever gives it one holds the processing lock, and the worker gives
// that back when it is done.
void CorePrcs::Execute()
{
    constexpr int waitMilliseconds = 1;
    while (!terminated) {
        if (worker.start.WaitFor(waitMilliseconds) != CoreTevn::iCwrsignaled)
            continue;
        worker.succeeded = run(worker.command, worker.section);
        processingLock.relse();
    }
    CoreLog_::debug("CorePrcs thread died", 0, 7);
}

// Kernels are planned by the thread that runs them.
bool CorePrcs::command(Command what, short section)
{
    if (!setup.threaded)
        return run(what, section);
    worker.command = what;
    worker.section = section;
    worker.start.SetEvent();
    processingLock.locks();
    return worker.succeeded;
}

bool CorePrcs::run(Command what, short section)
try {
    CoreCnvl* engine = convolution.sections[section].engine.get();
    switch (what) {
    case Command::process: {
        const CoreDnrm quiet;
        prcss();
        return true;
    }
    case Command::plan:
        return engine->plan_();
    case Command::deletePlan:
        engine->delpl();
        return true;
    case Command::deleteBank:
        engine->delpc();
        return true;
    case Command::linkBank:
        return engine->planc();
    case Command::stopGpu:
        gpu->stop_();
        return true;
    }
    return false;
} catch (...) {    // no memory for a plan
    return false;
}
