#pragma once

#include "CoreParm.h"

// The "A1" section of a program, which replaces the convolution by a gain for each channel. The gain is a
// product of factors. A modulation source blends each factor between 1 and its full value. CoreAria isn't
// thread-safe.
class CoreAria {
public:
    explicit CoreAria(CoreSptr<DataSrce> sources) : sources(std::move(sources)) {}
    CoreAria(const CoreAria&) = delete;
    CoreAria& operator=(const CoreAria&) = delete;

    void setgb(bool mute, bool muteLeft, bool muteRight);    // mutes channels permanently
    void setct(double factor, const CoreAnsx& source);       // adds a factor and the source that controls it
    void updte();                                            // computes the gains; called every update period

    const double* getat(int channel) const { return &gains[channel]; }    // valid while this object exists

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
