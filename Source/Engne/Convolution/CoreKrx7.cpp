#include "CoreKrx7.h"

#include "CoreButl.h"
#include "CoreWavs.h"

#include <algorithm>
#include <mutex>

void CoreKrx7::init_(int time, short fadeShape)
{
    fadeMicroseconds = time;
    shape = fadeShape;
}

void CoreKrx7::initd(const CoreAnsx& path, int channel)
{
    exportPath = path;
    exportChannel = channel;
}

bool CoreKrx7::setbf(bool on)
{
    const int length = on ? CoreButl::toint(CoreButl::tpfud(rate, fadeMicroseconds)) : 0;

    // Allocate the new window without the lock, as this takes time. Until it is ready, other threads use the
    // old window.
    CoreArpl<double> fresh;
    if (length > 0 && length != builtLength) {
        fresh.init_(pool, CorePool::doubles, length, "KRX7");
        CoreButl::fdecc(length, fresh.data(), shape, false);
    }

    std::lock_guard hold(lock);
    if (fresh.size() > 0) {
        std::swap(window, fresh);
        builtLength = length;
    }
    active = length > 0;
    return active;
}

void CoreKrx7::appbf(double* samples, int count)
{
    if (!active)
        return;
    std::lock_guard hold(lock);
    const int start = std::max(count - window.size(), 0);
    for (int i = start; i < count; ++i)
        samples[i] *= window[i - start];
}

void CoreKrx7::debug(int channel, int count, const double* samples)
{
    if (!isdbg() || channel != exportChannel)
        return;
    std::lock_guard hold(exporting);
    CoreWvfw::exprt(exportPath, 1, rate, count, samples, nullptr, false);
}
