#pragma once

#include "CoreNode.h"

#include <array>
#include <vector>

// What a neural model sees of a stretch of sound: bands of the Bark scale (rows, the highest first) over time
// (columns), in up to three planes: the magnitude of the middle, that of the sides, and the phase of the
// middle. All values lie between 0 and 1; magnitudes count from a floor up to the loudest band.
struct FeatureImage {
    static constexpr int planesAtMost = 3;

    int rows = 0;
    int columns = 0;
    int planes = 0;
    double frameSeconds = 0;    // of one spectrum
    double floor = 1;           // dB below the loudest band, as a negative number

    static FeatureImage described(const CoreNode& setup);    // by the DL… keys of a model archive's DLSETUP

    bool valid(int rate) const;    // does it have a sensible size?
    std::vector<float> of(const std::vector<double>& left, const std::vector<double>& right, int rate) const;

    // For training: the features of a captured wave, as raw floats. The picture and the wave are for people;
    // "0" leaves them out. False when less than that share of the wave is above the floor: nothing is
    // written, and the wave's file goes.
    bool exportWave(const CoreAnsx& archive, const CoreAnsx& picture, const CoreAnsx& wave,
                    const CoreAnsx& features, double leastActiveShare) const;

private:
    using Planes = std::array<std::vector<double>, planesAtMost>;
    Planes analyse(const std::vector<double>& left, const std::vector<double>& right, int rate,
                   int wanted) const;
    std::vector<double> plane(const std::vector<double>& signal, int rate, bool phase) const;
    void normalise(Planes& image, double peak, bool withPhase) const;
    std::vector<float> packed(const Planes& image) const;
};
