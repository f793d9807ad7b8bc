#include <cpuid.h>
#include <x86intrin.h>

// Returns the CPU's time-stamp counter, after all earlier instructions have ended.
extern "C" double cpucd()
{
    unsigned a, b, c, d;
    __cpuid(0, a, b, c, d);
    return static_cast<double>(__rdtsc());
}
