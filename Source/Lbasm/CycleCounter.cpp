#include <cpuid.h>
#include <x86intrin.h>

// Returns the CPU's time-stamp counter, once all earlier instructions are done.
extern "C" double cpucd()
{
    unsigned a, b, c, d;
    __cpuid(0, a, b, c, d);
    return static_cast<double>(__rdtsc());
}
