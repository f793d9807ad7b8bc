#pragma once

#include <array>

// A low-pass of order 12 with the optimum-L response: of all that never rise, the one that falls most steeply
// at the cut-off, where it is down by 3 dB. Six second-order sections in direct form II; each channel has its
// state.
class LegendreLowPass {
public:
    static constexpr int maximumChannels = 6;

    explicit LegendreLowPass(double cutoff);    // as a share of the sample rate, up to 0.5
    void process(double* const* channels, int count, int samples);

private:
    static constexpr int sectionCount = 6;

    // y[n] = w[n] + 2·w[n-1] + w[n-2] with w[n] = x[n] - first·w[n-1] - second·w[n-2]
    struct Section {
        double first, second;
    };
    using Pair = double __attribute__((vector_size(16)));    // a sample of two channels
    struct Delays {
        Pair first{}, second{};
    };

    std::array<Section, sectionCount> sections;
    double gain = 1.0;    // of all sections together
    std::array<std::array<Delays, sectionCount>, maximumChannels / 2> delays;
};
