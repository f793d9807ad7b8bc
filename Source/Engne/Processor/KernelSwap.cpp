#include "KernelSwap.h"

void KernelSwap::build(const CoreSptr<CorePool>& pool, const ProgramRate& rate)
{
    for (const bool offline : {false, true}) {
        Fade& fade = fades[offline];
        const long length = rate.periods(offline).program + 1;
        for (CoreArpl<double>* table : {&fade.in, &fade.out})
            table->init_(pool, CorePool::doubles, length, "PRCS");
        CoreButl::fdecc(length, fade.in.data(), curve, false);
        CoreButl::fdecc(length, fade.out.data(), curve, false);
        CoreButl::cfdcc(length, fade.out.data());
    }
    position = 0;
}
