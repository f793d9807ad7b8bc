#pragma once

#include "CoreParm.h"

// The A block of a program, which takes the place of the convolution: a left and a right gain, each the
// product of factors that sources fade in. It isn't thread-safe.
class CoreAria {
public:
    explicit CoreAria(CoreSptr<DataSrce> sources) : sources(std::move(sources)) {}
    CoreAria(const CoreAria&) = delete;
    CoreAria& operator=(const CoreAria&) = delete;

    void setgb(bool mute, bool muteLeft, bool muteRight);    // mutes channels for good
    void setct(double factor, const CoreAnsx& source);       // adds a factor that the source fades in
    void updte();                                            // computes the gains; called every update period

    const double* getat(int channel) const { return &gains[channel]; }    // valid while this A block exists

private:
    struct Control {
        double factor;
        CoreParm depth;
    };

    CoreSptr<DataSrce> sources;
    std::vector<Control> controls;
    double muteGains[2] = {1, 1};
    double gains[2] = {1, 1};
};
