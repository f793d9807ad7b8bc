#pragma once

// What a clipper reads from a raw vector: the first sample of a device's response to an impulse, measured at
// several input levels. If the vector is a tree, the values are those of its first leaf.
class MeasuredLevels {
public:
    virtual int levels() const = 0;    // number of input levels
    virtual double decibels(int level) const = 0;
    virtual double response(int level) const = 0;    // first sample for an impulse of 1, left channel

protected:
    ~MeasuredLevels() = default;
};
