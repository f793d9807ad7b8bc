#pragma once

#include <array>
#include <vector>

// A fixed filter whose response rises by about 3 dB an octave over most of the audio band. Its coefficients
// are the same at every sample rate.
class CoreFltz {
public:
    double prcss(double sample);
    void clear() { state = {}; }

private:
    std::array<double, 4> state{};
};

// Filters one stream of samples: either with equal first-order high-pass sections, or with CoreFltz.
class CoreFltr {
public:
    enum iCfiltertype { highpass, rising };    // any other number is a high-pass

    explicit CoreFltr(int highestOrder);    // makes `highestOrder` / 2 sections

    void setty(int newType);
    void setvl(double frequency, double shape, double rate, int order);
    double prcss(double sample);
    void clear();

private:
    struct Section {
        double lastInput = 0;
        double lastOutput = 0;
    };

    bool fixed = false;
    CoreFltz fixedFilter;
    std::vector<Section> sections;
    int activeSections = 0;
    // A section's output is scale * (input - lastInput + feedback * lastOutput).
    double scale = 1;
    double feedback = 1;
};
