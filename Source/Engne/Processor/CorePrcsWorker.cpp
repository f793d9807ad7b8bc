#include "CoreDnrm.h"
#include "CorePrcs.h"

void CorePrcs::Worker::run(Command newCommand, short newSection)
{
    command = newCommand;
    section = newSection;
    wake.SetEvent();
}

void CorePrcs::Worker::Terminate()
{
    CoreTthh::Terminate();
    wake.SetEvent();
}

void CorePrcs::Worker::Execute()
{
    constexpr int hour = 3'600'000;    // in milliseconds: nobody wakes it for nothing
    while (!terminated) {
        if (wake.WaitFor(hour) != CoreTevn::iCwrsignaled || terminated)
            continue;
        succeeded = processor.execute(command, section);
        processor.processingLock.relse();
    }
    CoreLog_::debug("CorePrcs thread died", 0, 7);
}

// Kernels are planned by the thread that runs them.
bool CorePrcs::command(Command what, short section)
{
    if (!worker)
        return execute(what, section);
    worker->run(what, section);
    processingLock.locks();
    return worker->succeeded;
}

bool CorePrcs::execute(Command what, short section)
try {
    CoreCnvl& engine = *convolution.sections[section].engine;
    switch (what) {
    case Command::process: {
        const CoreDnrm quiet;
        prcss();
        return true;
    }
    case Command::plan:
        return engine.plan_();
    case Command::deletePlan:
        engine.delpl();
        return true;
    case Command::deleteBank:
        engine.delpc();
        return true;
    case Command::linkBank:
        return engine.planc();
    case Command::stopGpu:
        gpu->stop_();
        return true;
    }
    return false;
} catch (...) {    // there is no memory for a plan
    return false;
}
