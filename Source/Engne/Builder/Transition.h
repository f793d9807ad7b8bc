#pragma once

#include "MeasuredSteps.h"

// Measures how a device's level changes to its final value, in one step of a hold series. Times are in
// windows. A window is one period of the tone.
class Transition {
public:
    Transition(const MeasuredStep& step, const CoreEnvu::Measurement& measured,
               const CoreEnvu::CoreEnlc& enlc);

    // Returns a value for each window: rising to 1 in an attack, falling from 1 to 0 in a release. The curve
    // is empty if the level is constant.
    std::span<const double> curve() const { return range(); }
    int length() const { return timed; }    // returns how many windows the first 63 % of the change take

private:
    std::span<double> range() const;
    void mirrorWhen(bool wrongWay);
    void normalise();
    int timeOfWay() const;
    void cutRebound();
    void correctTail();

    const bool falling;
    CoreArry<double> values;    // level in each period of the tone, during the whole step
    int start = 0, end = 0;     // range of the curve in `values`
    int timed = 0;              // result of length()
};
