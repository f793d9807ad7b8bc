#pragma once

// Measurements that a clipper reads from a program's RAW section: the first sample of a device's response to
// an impulse, at several input levels.
class MeasuredLevels {
public:
    virtual int levels() const = 0;    // number of input levels
    virtual double decibels(int level) const = 0;
    virtual double response(int level) const = 0;    // first sample for an impulse of 1, left channel

protected:
    ~MeasuredLevels() = default;
};
