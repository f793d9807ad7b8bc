#pragma once

#include "CoreEnvf.h"

// An envelope follower that gets new attack and release times while it runs, as the elements of a model ask
// for them. It has sources of its own, which a copy of `follower` shares.
struct DrivenFollower {
    DrivenFollower(const CoreSptr<CorePool>& pool, int type, int rate);

    // Takes effect with the follower's next update. A time of 0 is an immediate response.
    static void settm(CoreSrce& source, double samples);
    // Models count their times in seconds, or in thousands of them.
    static double samplesPerUnit(int rate, bool thousands) { return thousands ? rate * 1000.0 : rate; }

    const CoreSptr<DataSrce> sources = std::make_shared<DataSrce>();
    const CoreSptr<CoreSrce> attack = sources->getsc("BUS1");
    const CoreSptr<CoreSrce> release = sources->getsc("BUS2");
    CoreEnvf follower;
};
