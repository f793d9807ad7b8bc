#pragma once

#include "CoreParm.h"

// The A block of a program: a left and a right gain, the product of gains that sources fade in. Each load
// builds a new one and fills it before it is used; nothing is taken back. It takes no lock.
class CoreAria {
public:
    explicit CoreAria(CoreSptr<DataSrce> sources) : sources(std::move(sources)) {}
    CoreAria(const CoreAria&) = delete;
    CoreAria& operator=(const CoreAria&) = delete;

    void setgb(bool mute, bool muteLeft, bool muteRight);
    void setct(double factor, const CoreAnsx& source);    // the gain counts in full where the source is at 1
    void updte();                                         // once a period

    const double* getat(int channel) const { return &gains[channel]; }    // stays where it is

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
