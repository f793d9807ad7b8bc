#pragma once

#include "CoreEnvf.h"

// An envelope follower whose attack and release times can change while it runs. It reads them from the
// modulation sources `attack` and `release`. Copies of `follower` read the same sources.
struct DrivenFollower {
    DrivenFollower(const CoreSptr<CorePool>& pool, int type, int rate);

    // Sets the attack or release time, in samples. The follower uses it from its next update on. With 0, the
    // follower responds immediately.
    static void settm(CoreSrce& source, double samples);
    // Returns the number of samples in a model's unit of time: 1 second, or 1000 seconds if `thousands` is
    // true.
    static double samplesPerUnit(int rate, bool thousands) { return thousands ? rate * 1000.0 : rate; }

    const CoreSptr<DataSrce> sources = std::make_shared<DataSrce>();
    const CoreSptr<CoreSrce> attack = sources->getsc("BUS1");
    const CoreSptr<CoreSrce> release = sources->getsc("BUS2");
    CoreEnvf follower;
};
