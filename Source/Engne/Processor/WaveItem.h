#pragma once

#include "CoreFsys.h"
#include "StereoBuffer.h"

#include <span>
#include <vector>

// A recorded response among the items of an archive, to be measured or replaced.
class WaveItem {
public:
    static std::vector<CoreAnsx> namesIn(const CoreFsys& archive);    // returns the items that are waves

    // Reads the item, and converts it to `newRate` unless that is below 1. Throws a text with the item's name
    // if it is no sound.
    WaveItem(const CoreSptr<CoreFsys>& archive, const CoreAnsx& name, int newRate = 0);

    bool fits() const { return channels <= 2; }    // returns whether the wave can be changed: mono or stereo
    std::span<const double> channel(int number) const
    {
        return {Stereo(samples)[number], static_cast<size_t>(frames)};
    }
    // Replaces the wave by other samples, with the same number of channels.
    void replace(int newRate, long newFrames, Stereo newSamples) const;

    StereoBuffer samples;
    long frames = 0;
    int rate = 0, fileRate = 0;
    short channels = 0;

private:
    void read(int newRate);

    const CoreSptr<CoreFsys> archive;
    const CoreAnsx name;
    bool doubles = false;
};
