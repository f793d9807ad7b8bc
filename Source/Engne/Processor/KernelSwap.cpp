#include "KernelSwap.h"

#include "CoreButl.h"

#include <algorithm>

void KernelSwap::build(const CoreSptr<CorePool>& pool, long newLength)
{
    if (newLength == length && curve == builtCurve)
        return;
    length = newLength;
    builtCurve = curve;
    left = 0;
    for (auto& pair : windows)
        for (CoreArpl<double>& window : pair)
            window.init_(pool, CorePool::doubles, length + 1, "PRCS");
    auto& [out, in] = windows[true];
    CoreButl::fdecc(length + 1, in.data(), curve, false);
    CoreButl::fdecc(length + 1, out.data(), curve, false);
    CoreButl::cfdcc(length + 1, out.data());
    std::ranges::fill(windows[false][true], 1.0);
}
