#include "Clock.h"
#include "CorePrcsConvolution.h"

#include <cmath>

void CorePrcs::setmt(short mode, bool force)
{
    if (broken || (!force && mode == setup.meterType))
        return;
    const Pause pause = lockp();
    setup.meterType = mode;
    meters->setmt(mode, rate);
}

bool CorePrcs::updld()
{
    const bool processed = notices.processed.exchange(false);
    if (boot.pending)
        return processed;
    isInUse = true;

    const double held = static_cast<double>(setup.refreshOverflow) / CoreButl::dCu;
    if (overload.happened && steadySeconds() - overload.time > held)
        overload.happened = false;
    overload.shown = overload.happened.load();

    for (size_t i = 0; i < controlMovements.size(); ++i)
        controlMovements[i] = program->units.controls[i].getml();
    return processed;
}

void CorePrcs::logNewPeriod()
{
    if (const long period = notices.newPeriod.exchange(0))
        CoreLog_::debug(CoreAnsx("actual PROG RATE ") + CoreAnsx(period), 0, 2);
}

long CorePrcs::getts()
{
    const std::lock_guard hold(settingsLock);
    return boot.pending ? 0 : tail();
}

long CorePrcs::echo() const
{
    long response = 0;
    for (short section = 0; section < convolution->running(); ++section)
        response = std::max(response, program->getod(section, 1));
    return response + program->units.delayer.getdl();
}

// With feedback, the tail ends when the sound has fallen by 60 dB. Each round of the feedback takes `round`
// samples, and lowers the level by `loss` dB.
long CorePrcs::tail() const
{
    if (getbp())
        return 0;
    const long round = echo();
    if (!programPath.road.feedback)
        return round;

    const double gain = program->getrf() * program->settings.gainPadOut * program->units.outputGain();
    const double loss = -decibelsOf(std::abs(gain));
    const double longest = 60.0 * rate;    // limited to one minute, as some feedback never fades
    return loss > 0 ? CoreButl::tolng(std::min(round * (1 + 60 / loss), longest)) : CoreButl::tolng(longest);
}

short CorePrcs::gettp(short priority)
{
    return priority >= 0 && priority <= 4 ? priority : 1;
}

void CorePrcs::getsn(long n, double* out, int cycles, int length)
{
    const long double step = cycles * 2 * CoreButl::dCpi / static_cast<long double>(length);
    for (long i = 0; i < n; ++i)
        out[i] = static_cast<double>(std::sin(step * i));
}
