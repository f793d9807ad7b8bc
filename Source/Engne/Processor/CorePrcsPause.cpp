#include "CorePrcsBypass.h"
#include "CorePrcsStart.h"

// Guards that keep blocks out of the program

CorePrcs::Pause CorePrcs::lockp()
{
    Pause pause = {
        {blockLock, std::defer_lock}, {processingLock, std::defer_lock}, {settingsLock, std::defer_lock}};
    std::lock(pause.processing, pause.block, pause.settings);
    return pause;
}

CorePrcs::Pause CorePrcs::lockp(std::try_to_lock_t)
{
    Pause pause = {
        {blockLock, std::defer_lock}, {processingLock, std::defer_lock}, {settingsLock, std::defer_lock}};
    std::try_lock(pause.processing, pause.block, pause.settings);
    return pause;
}

CorePrcs::Pause CorePrcs::lockUnlessLoadingOrSaving()
{
    Pause pause;
    CoreSptr<const Snapshot> snapshot;
    pause.settings = lockSettings(snapshot);
    if (!pause.settings)
        return pause;
    pause.block = {blockLock, std::defer_lock};
    pause.processing = {processingLock, std::defer_lock};
    std::lock(pause.processing, pause.block);
    return pause;
}

CorePrcs::Detour::Detour(CorePrcs& processor, bool keepBypass)
    : Detour(processor, processor.lockp(), keepBypass)
{
}

CorePrcs::Detour::Detour(CorePrcs& processor, Pause taken, bool keepBypass)
    : processor(processor), pause(std::move(taken)), returns(!keepBypass && !processor.bypass->isTaken())
{
    if (!processor.bypass->isTaken() || processor.bypass->fading() > 0)
        processor.bypass->leadPast(pause, quickly);
    pause.block.unlock();    // lets a block that waits for this lock continue: it is bypassed now
    processor.publishSnapshot();
}

void CorePrcs::Detour::returnAnyway(Speed with)
{
    returns = true;
    speed = with;
}

CorePrcs::Detour::~Detour()
{
    if (returns && !processor.bypass->isOfProgram()) {
        processor.start->beginAnew();
        pause.block.lock();
        processor.bypass->leadThrough(speed);
    }
    answers = processor.withdrawSnapshot();
    processor.coming.canBeRead();
}
