#pragma once

#include <array>

// A low-pass filter of order 12 with the optimum-L response: the gain never rises with the frequency, and
// falls as steeply as possible at the cut-off, where it is −3 dB. The filter consists of six second-order
// sections in direct form II, with a state for each channel.
class LegendreLowPass {
public:
    static constexpr int maximumChannels = 6;

    explicit LegendreLowPass(double cutoff);    // `cutoff` is a share of the sample rate, up to 0.5
    void process(double* const* channels, int count, int samples);    // filters `count` channels in place

private:
    static constexpr int sectionCount = 6;

    // y[n] = w[n] + 2·w[n-1] + w[n-2] with w[n] = x[n] - first·w[n-1] - second·w[n-2]
    struct Section {
        double first, second;
    };
    using Pair = double __attribute__((vector_size(16)));    // one sample from each of two channels
    struct Delays {
        Pair first{}, second{};
    };

    std::array<Section, sectionCount> sections;
    double gain = 1.0;    // brings low frequencies to 0 dB
    std::array<std::array<Delays, sectionCount>, maximumChannels / 2> delays;
};
