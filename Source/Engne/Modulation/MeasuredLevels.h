#pragma once

// What a clipper reads of a raw vector: the first sample that a device answered to an impulse, measured at
// several input levels. Where the vector is a tree, they are those of its first leaf.
class MeasuredLevels {
public:
    virtual int levels() const = 0;
    virtual double decibels(int level) const = 0;
    virtual double response(int level) const = 0;    // for an impulse of 1; the left channel

protected:
    ~MeasuredLevels() = default;
};
