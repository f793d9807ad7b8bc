#pragma once

#include "CoreNode.h"

#include <array>
#include <vector>

// Turns sound into an image, the input of a neural model. Rows are bands of the Bark scale, the highest
// first, and columns are points in time. There are up to three planes: the magnitude of the mid signal, that
// of the side signal, and the phase of the mid signal. All values lie between 0 and 1. A magnitude of 0 is
// the floor, and 1 the loudest band.
struct FeatureImage {
    static constexpr int planesAtMost = 3;

    int rows = 0;
    int columns = 0;
    int planes = 0;
    double frameSeconds = 0;    // length of the sound for one spectrum; rounded up to 2^n samples
    // Level that the image shows as 0, in dB relative to the loudest band. Must be set to a negative value.
    double floor = 1;

    // Reads the format from the DL… keys of a model archive's DLSETUP.
    static FeatureImage described(const CoreNode& setup);

    bool valid(int rate) const;    // returns whether the format can be used at that rate
    // Returns the image of a sound, row by row. The values of a pixel's planes are adjacent.
    std::vector<float> of(const std::vector<double>& left, const std::vector<double>& right, int rate) const;

    // Writes training data: the image of the wave in `archive`, as raw floats, into the file `features`. Also
    // writes the image as a bitmap, `picture`, and a copy of the wave, unless these names are "0". Returns
    // false, and leaves no files, if the share of the left channel's samples above the floor is less than
    // `leastActiveShare`.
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
