#include "CorePrcsBypass.h"
#include "CorePrcsConvolution.h"
#include "CorePrcsProcessing.h"
#include "CorePrcsSession.h"
#include "CorePrcsStart.h"
#include "CorePrcsWorker.h"
#include "DataRtcv.h"

// The time between program updates

void CorePrcs::updrt(long programMicroseconds)
{
    const Pause pause = lockp();
    adjrt(pause, programMicroseconds);
}

void CorePrcs::adjrt(const Pause& pause, long programMicroseconds)
{
    programRate.set(programMicroseconds, program->rate, static_cast<int>(convolution->piece()), setup);
    processing->updateSoon();
    convolution->fitFades(pause);

    CoreLog_::debug(CoreAnsx("slow PROG RATE ") + CoreAnsx(programRate.periods(false).program), 0, 2);
    CoreLog_::debug(CoreAnsx("fast PROG RATE ") + CoreAnsx(programRate.periods(true).program), 0, 2);
}

// The sample rate

void CorePrcs::irate(int newRate)
{
    if (!isRate(newRate))
        return;
    Pause pause = lockp();
    requestedRate = newRate;
    if (newRate != rate)
        changeRate(newRate, std::move(pause));
}

void CorePrcs::updgu(int newRate)
{
    if (!isRate(newRate))
        return;
    requestedRate = newRate;
    if (boot.pending || bypass->isTaken())
        return;
    Pause pause = lockp(std::try_to_lock);
    if (!pause)
        return;
    // If the host sends blocks, processing them already updates the program. A further update here could be
    // heard, and would make repeated renders differ.
    const bool blocksCome = start->blocksCame();
    if (newRate != rate) {
        changeRate(newRate, std::move(pause));
        CoreLog_::debug(CoreAnsx("updgu *rate:") + CoreAnsx(rate), 0, 3);
    } else if (start->isDue()) {
        if (!start->takesLong())
            return start->restart();
        // A Detour bypasses the program: a host that doesn't report a render could then write dry sound into
        // the rendered file. So it is only used where a block would have to wait too long.
        bypass->clear();
        const Detour detour(*this, std::move(pause));    // the end of the Detour restarts the program
    } else if (!blocksCome) {
        updateForDisplay();
        if (start->stands())
            program->settleOn();
    }
}

void CorePrcs::changeRate(int newRate, Pause pause)
{
    const Detour detour(*this, std::move(pause));
    edits->byItself([&] {
        rate = newRate;
        program->setrt(newRate);
    });
    bypass->takeRate(detour);
    convolution->adjustLoop(detour);
    program->setup.lookAheadLimit = lookAhead();
    program->setup.offsetLimit = programRoom();
    meters->setrt(rate);
    if (!boot.pending)
        adjrt(detour, programRate.requested());
    coming.change();
    setdr();
}

void CorePrcs::setdr()
{
    loaded.needsRate = setup.dynamicRateConversion && loaded.slot != 0 && !loaded.keepsRate &&
                       rate != loaded.rateAtLoad && DataRtcv::isspp(rate);
}

// Loads the program again for a new sample rate, at which its responses have to be read.
void CorePrcs::dynrc(int newRate)
{
    if (broken || !DataRtcv::isspp(newRate))
        return;
    Pause pause = lockp();    // waits for the end of a load, as isTaken returns true until then
    const bool isDue = loaded.slot != 0 && newRate != loaded.rateAtLoad, sounds = !bypass->isTaken();
    pause = {};
    if (!isDue)
        return;

    smpby(true, true, false);
    irate(newRate);
    session->reload();
    if (sounds)
        smpby(false, true, false);
}

void CorePrcs::blksz(int frames)
{
    if (broken)
        return;
    const Pause pause = lockp();
    hostFrames = frames;
    worker->fitQuantum();
}

// Updates between blocks

void CorePrcs::updpm()
{
    if (boot.pending)
        return;
    const Pause pause = lockp(std::try_to_lock);
    if (!pause)
        return;
    updateForDisplay();
}

void CorePrcs::updateForDisplay()
{
    program->updte({.full = false, .beatsPerMinute = tempo});
    notices.refresh = true;
}

void CorePrcs::prcss(long frames, double beatsPerMinute)
{
    if (bypass->isTaken())
        return;
    const Pause pause = lockp(std::try_to_lock);    // fails during a block, which advances the time itself
    if (pause)
        processing->passTime(frames, beatsPerMinute);
}

void CorePrcs::prupd()
{
    if (bypass->isTaken())
        return;
    const Pause pause = lockp();
    program->updte({.force = true});
}

// A negative value keeps the setup's limit.
void CorePrcs::setrc(long rateConversion)
{
    const Pause pause = lockp();
    if (rateConversion >= 0)
        setup.rateConversion = rateConversion;
    program->setup.rateConversionLimit = setup.rateConversion;
}
