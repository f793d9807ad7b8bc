#pragma once

#include "CoreNode.h"

#include <array>
#include <vector>

// Turns sound into the picture that a neural model reads: bands of the Bark scale (rows, the highest first)
// over time (columns), in up to three planes: the magnitudes of the mid and the side signal, and the phase of
// the mid signal. All values lie between 0 and 1. A magnitude of 0 is the floor, and 1 the loudest band.
struct FeatureImage {
    static constexpr int planesAtMost = 3;

    int rows = 0;
    int columns = 0;
    int planes = 0;
    double frameSeconds = 0;    // length of the sound for one spectrum; rounded up to 2^n samples
    double floor = 1;           // lowest level in dB, relative to the loudest band: negative

    // Reads the format from the DL… keys of a model archive's DLSETUP.
    static FeatureImage described(const CoreNode& setup);

    bool valid(int rate) const;    // returns whether the format can be used at that rate
    // Returns the picture of a sound, row by row. The values of a pixel's planes lie side by side.
    std::vector<float> of(const std::vector<double>& left, const std::vector<double>& right, int rate) const;

    // For training: writes the picture of the wave in `archive` to `features`, as raw floats. For people, it
    // also writes an image file and a copy of the wave, unless these names are "0". Fails, and leaves no
    // files, if the share of the left channel's samples above the floor is less than `leastActiveShare`.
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
