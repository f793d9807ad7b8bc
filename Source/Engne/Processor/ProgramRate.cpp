#include "ProgramRate.h"

#include <algorithm>

void ProgramRate::set(long newMicroseconds, int rate, int piece, const ProcessorSetup& setup)
{
    constexpr long longestPeriod = 10'000'000;
    microseconds = std::min(newMicroseconds, longestPeriod);
    const auto wholePieces = [piece](long samples) {
        return std::max(CoreButl::setmn(CoreButl::toint(samples), piece), 1);
    };
    const long realTime = wholePieces(CoreButl::tpfup(rate, microseconds));
    const long renders = wholePieces(realTime / std::max(setup.exportAudioQuality, 1));
    for (const bool whenOffline : {false, true}) {
        UpdatePeriods& periods = all[whenOffline];
        periods.program = whenOffline ? renders : realTime;
        periods.process = std::max(periods.program, CoreButl::tpfup(rate, setup.processRate));
        periods.mix = CoreButl::tpfup(rate, setup.mixRate);
    }
    offline = changed = false;
    effectiveMicroseconds = piece > 1 ? static_cast<long>(CoreButl::upftp(rate, realTime)) : microseconds;
}

void ProgramRate::choose(bool nowOffline)
{
    changed = changed || periods(nowOffline).program != periods().program;
    offline = nowOffline;
}
