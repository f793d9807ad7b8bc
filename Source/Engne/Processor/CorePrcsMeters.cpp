#include "CorePrcs.h"
#include "CoreXutl.h"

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

    const double held =
        static_cast<double>(setup.refreshOverflow) / CoreButl::dCu / CoreButl::dCsecondsperday;
    if (overload.happened && CoreXutl::ttime() - overload.time > held)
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
    if (boot.pending || bypassed)
        return 0;
    const std::lock_guard hold(settingsLock);
    long longest = 0;
    for (short section = 0; section < convolution.running; ++section)
        longest = std::max(longest, program->getod(section, 1));
    return longest;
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
