#include "CoreTime.h"

#include "CoreXutl.h"

void CoreTime::setmp(bool start, int samples)
{
    const auto now = std::chrono::steady_clock::now();
    if (start) {
        started = now;
        return;
    }
    milliseconds += std::chrono::duration<double, std::milli>(now - started).count();
    total += samples;
}

double CoreTime::getmp()
{
    const double spent = milliseconds.exchange(0);
    const long samples = total.exchange(0);
    return samples > 0 ? spent / samples : 0;
}

void CoreTime::sleep(int milliseconds)
{
    CoreXutl::sleep(milliseconds);
}
