#include <cpuid.h>
#include <x86intrin.h>

// The CPU's time-stamp counter, once all that came before is done.
extern "C" double cpucd()
{
    unsigned a, b, c, d;
    __cpuid(0, a, b, c, d);
    return static_cast<double>(__rdtsc());
}
