#pragma once

#include "CoreSrce.h"

#include <cmath>

// The input of a modulated quantity. It is bound to a text: the key of a source, which it then follows, or a
// number. Either way the value counts from -1 to 1 and is mapped onto the range that the owner gives. It
// takes no lock: its owner keeps rebinding and reading apart.
class CoreParm {
public:
    CoreParm(double lowerBound, double upperBound, CoreSptr<DataSrce> sources);

    void setsr(const CoreAnsx& text, double scaleLower, double scaleUpper);
    double getvl() const
    {
        const double position = constant ? constantValue : source->getvl();
        return CoreButl::flush((position * 0.5 + 0.5) * span + scaleLower);
    }

    bool moved(double& last) const    // whether the value differs from `last`, which takes it; a NaN is none
    {
        const double now = getvl();
        if (now == last || std::isnan(now))
            return false;
        last = now;
        return true;
    }

    double getbl() const { return lowerBound; }    // the bounds only describe it to readers
    double getbu() const { return upperBound; }
    double getsl() const { return scaleLower; }
    double getsu() const { return scaleUpper; }
    bool actve() const { return active; }    // follows a source other than "OFF"
    bool iscst() const { return constant; }
    const CoreAnsx& getsc() const { return text; }
    double getcv() const { return constantValue; }
    CoreAnsx getsa() const;    // the text for the program file: a number with ten decimals

private:
    const double lowerBound, upperBound;
    double scaleUpper;
    CoreAnsx text;
    CoreSptr<DataSrce> sources;
    bool active = false;

    // What getvl reads lies together: each update reads many of these, which the caches don't hold.
    bool constant = false;
    double constantValue = 0;
    CoreSptr<CoreSrce> source;    // none while it is constant
    double scaleLower, span = 0;
};
