#include "CoreAria.h"

void CoreAria::setgb(bool mute, bool muteLeft, bool muteRight)
{
    if (mute || muteLeft)
        gains[0] = muteGains[0] = 0;
    if (mute || muteRight)
        gains[1] = muteGains[1] = 0;
}

void CoreAria::setct(double factor, const CoreAnsx& source)
{
    Control& control = controls.emplace_back(Control{factor, CoreParm(-1, 1, sources)});
    control.depth.setsr(source, 0, 1);
}

void CoreAria::updte()
{
    double gain = 1;
    for (const Control& control : controls)
        gain = CoreButl::flush(gain * CoreButl::flush(control.depth.getvl() * (control.factor - 1) + 1));
    for (int channel = 0; channel < 2; ++channel)
        gains[channel] = gain * muteGains[channel];
}
