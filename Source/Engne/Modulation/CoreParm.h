#pragma once

#include "CoreSrce.h"

#include <cmath>

// An input of a program's unit, such as an oscillator. It is bound to a modulation source or a number. Values
// from -1 to 1 are mapped onto a range that the unit sets. The input isn't thread-safe.
class CoreParm {
public:
    CoreParm(double lowerBound, double upperBound, CoreSptr<DataSrce> sources);

    void setsr(const CoreAnsx& text, double scaleLower, double scaleUpper);    // binds the input
    double getvl() const
    {
        const double position = constant ? constantValue : source->getvl();
        return CoreButl::flush((position * 0.5 + 0.5) * span + scaleLower);
    }

    // Returns whether the value differs from `last`, and stores the value there. A NaN is treated as no
    // change.
    bool moved(double& last) const
    {
        const double now = getvl();
        if (now == last || std::isnan(now))
            return false;
        last = now;
        return true;
    }

    double getbl() const { return lowerBound; }    // the bounds are only information: values may exceed them
    double getbu() const { return upperBound; }
    double getsl() const { return scaleLower; }
    double getsu() const { return scaleUpper; }
    bool actve() const { return active; }      // returns whether the input follows a source other than "OFF"
    bool iscst() const { return constant; }    // returns whether the input is bound to a number
    const CoreAnsx& getsc() const { return text; }
    double getcv() const { return constantValue; }
    CoreAnsx getsa() const;    // returns the text for the program file; numbers have ten decimals

private:
    const double lowerBound, upperBound;
    double scaleUpper;
    CoreAnsx text;
    CoreSptr<DataSrce> sources;
    bool active = false;

    // The members that getvl reads lie together, for the cache.
    bool constant = false;
    double constantValue = 0;
    CoreSptr<CoreSrce> source;    // null while the input is constant
    double scaleLower, span = 0;
};
