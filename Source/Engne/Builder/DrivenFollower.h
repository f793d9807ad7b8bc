#pragma once

#include "CoreEnvf.h"

// An envelope follower that gets new attack and release times while it runs, as the elements of a model say.
// It has sources of its own, which copies of `follower` share.
struct DrivenFollower {
    DrivenFollower(const CoreSptr<CorePool>& pool, int type, int rate);

    // Sets the attack or release time. It takes effect with the follower's next update. With 0, the follower
    // responds at once.
    static void settm(CoreSrce& source, double samples);
    // Returns how many samples a model's unit of time lasts. The unit is a second, or a thousand seconds.
    static double samplesPerUnit(int rate, bool thousands) { return thousands ? rate * 1000.0 : rate; }

    const CoreSptr<DataSrce> sources = std::make_shared<DataSrce>();
    const CoreSptr<CoreSrce> attack = sources->getsc("BUS1");
    const CoreSptr<CoreSrce> release = sources->getsc("BUS2");
    CoreEnvf follower;
};
