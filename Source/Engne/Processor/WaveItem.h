#pragma once

#include "CoreFsys.h"
#include "StereoBuffer.h"

#include <span>
#include <vector>

// A recorded response among the items of an archive, to be measured or replaced.
class WaveItem {
public:
    static std::vector<CoreAnsx> namesIn(const CoreFsys& archive);

    // Reads it, at another rate if there is one. Throws a text that names it when it is no sound.
    WaveItem(const CoreSptr<CoreFsys>& archive, const CoreAnsx& name, int newRate = 0);

    bool fits() const { return channels <= 2; }    // others are left as they are
    std::span<const double> channel(int number) const
    {
        return {Stereo(samples)[number], static_cast<size_t>(frames)};
    }
    // Puts other samples in its place, as precise as it was and with as many channels.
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
