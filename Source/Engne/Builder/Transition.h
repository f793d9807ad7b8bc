#pragma once

#include "MeasuredSteps.h"

// How a device's level goes to its final one in a step of a hold series. Time counts in windows, each as long
// as a period of the tone.
class Transition {
public:
    Transition(const MeasuredStep& step, const CoreEnvu::Measurement& measured,
               const CoreEnvu::CoreEnlc& enlc);

    // A value for each window: up from 0 to 1 after an attack, down after a release. None when the level
    // stays.
    std::span<const double> curve() const { return range(); }
    int length() const { return timed; }    // how many windows the first 63 % of the way take

private:
    std::span<double> range() const;
    void mirrorWhen(bool wrongWay);
    void normalise();
    int timeOfWay() const;
    void cutRebound();
    void correctTail();

    const bool falling;
    CoreArry<double> values;    // of the whole step
    int start = 0, end = 0;     // of the curve
    int timed = 0;
};
