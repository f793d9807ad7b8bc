#include "CorePrcs.h"

// Taking turns with the audio thread

CorePrcs::Pause CorePrcs::lockp()
{
    std::unique_lock block(blockLock);
    std::unique_lock processing(processingLock);
    return {std::move(block), std::move(processing), std::unique_lock(settingsLock)};
}

CorePrcs::Pause CorePrcs::lockp(std::try_to_lock_t)
{
    std::unique_lock block(blockLock, std::try_to_lock);
    if (!block)
        return {};
    std::unique_lock processing(processingLock, std::try_to_lock);
    if (!processing)
        return {};
    return {std::move(block), std::move(processing), std::unique_lock(settingsLock)};
}

void CorePrcs::Pause::resume()
{
    processing.unlock();
    block.unlock();
}

CorePrcs::Detour::Detour(CorePrcs& processor, bool keepBypass)
    : processor(processor), pause(processor.lockp()), switches(!keepBypass && !processor.bypassed)
{
    if (switches)
        processor.enterBypass(false);
}

CorePrcs::Detour::~Detour()
{
    if (switches)
        processor.leaveBypass(false);
}

// The switch

bool CorePrcs::staysBypassed()
{
    std::lock_guard hold(settingsLock);
    return softwareBypass();
}

void CorePrcs::smpby(bool on, bool fading, bool mute)
{
    if (broken || (!on && staysBypassed()))
        return;
    CoreLog_::debug(CoreAnsx("smpby starts: ") + (on ? "true" : "false"), 0, 2);
    if (bypassed == on)
        settledBypass = on;
    else if (on)
        switchOn(fading, mute);
    else
        switchOff(fading);
    CoreLog_::debug("smpby ends", 0, 2);
}

void CorePrcs::switchOn(bool fading, bool mute)
{
    constexpr int longestBlock = 200;    // milliseconds
    {
        const Pause pause = lockp();
        if (mute)
            bypass.level = 0;
        bypassRan.ResetEvent();
        fadeEnded.ResetEvent();
        fading = enterBypass(fading);
    }
    if (mute)
        bypassRan.WaitFor(longestBlock);
    settledBypass = true;

    if (fading && fadeEnded.WaitFor(static_cast<int>(setup.fadeInBypass / 500)) == 0) {    // twice its time
        const Pause pause = lockp();    // the host has stopped
        std::lock_guard hold(bypass.lock);
        if (bypassed)
            fade.stop();
    }
}

void CorePrcs::switchOff(bool fading)
{
    const Pause pause = lockp();
    bypass.level = setup.bypassGain;
    leaveBypass(fading);
    settledBypass = bypassed.load();
}

void CorePrcs::setby(bool on)
{
    const Pause pause = lockp();
    on = on || softwareBypass();
    if (on && !bypassed)
        enterBypass(false);
    if (!on && bypassed)
        leaveBypass(false);
}

// The sound moves from one way to the other. Both keep their samples in rings with the same clock, so that it
// goes on without a gap.

bool CorePrcs::enterBypass(bool fading)
{
    std::lock_guard hold(bypass.lock);
    cleby();
    bypassed = true;
    stopFade();
    return fading && fade.startToBypass();
}

void CorePrcs::leaveBypass(bool fading)
{
    forgetSound();
    std::lock_guard hold(bypass.lock);
    clepr();
    bypassed = softwareBypass();
    stopFade();
    if (fading && !bypassed)
        fade.startToProgram(rings.handedOn - rings.next);
}

void CorePrcs::stopFade()
{
    if (fade.framesLeft() > 0)
        fadeEnded.SetEvent();    // somebody waits for it
    fade.stop();
}

void CorePrcs::cleby()
{
    bypass.next = rings.next;
    bypass.delay = rings.delay + rings.ahead + convolution.offset;
    bypass.inputGain = gains.inputControl * gains.inputTrim;
    bypass.outputGain = gains.outputControl * gains.outputTrim;

    double levels[2];
    for (const int channel : {0, 1})
        levels[channel] = gains.input[channel] == 0 ? 1 : bypass.inputGain / gains.input[channel];
    bypass.ring.clear();
    bypass.ring.copy(bypass.next, rings.input, rings.next - convolution.offset, bypass.delay, levels);
}

void CorePrcs::clepr()
{
    gains.follow(*program, road, setup);
    double levels[2];
    for (const int channel : {0, 1})
        levels[channel] = bypass.inputGain == 0 ? 1 : gains.input[channel] / bypass.inputGain;

    rings.next = bypass.next;
    const long all = rings.input.size();
    rings.input.copy(rings.newest() - all, bypass.ring, bypass.next + bypass.delay - all, all, levels);
    rings.output.copy(rings.next, bypass.ring, bypass.next, rings.delay,
                      {bypass.outputGain, bypass.outputGain});
    if (!rings.sideChain.empty())
        rings.sideChain.clear();

    const long end = rings.next + rings.delay;
    rings.handedOn = end - end % convolution.unit;
}

void CorePrcs::clean()
{
    if (boot.pending || bypassed)
        return;
    const Pause pause = lockp();
    forgetSound();
    rings.input.clear();
    rings.output.clear();
}

void CorePrcs::forgetSound()
{
    for (const CoreHloc& section : convolution.sections)
        section.engine->clear(false);
    program->units.delayer.clean();
    processing.feedback.clear();
}

void CorePrcs::cfdmg(bool immediate)
{
    if (boot.pending || convolution.immediate == immediate)
        return;
    const Pause pause = lockp();
    convolution.immediate = immediate;
    for (const CoreHloc& section : convolution.sections)
        section.engine->setcs(immediate);
}
