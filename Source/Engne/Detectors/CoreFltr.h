#pragma once

#include <array>
#include <vector>

// A fixed filter whose response rises by about 3 dB an octave over most of the audio band: three real zeros
// and three real poles, whatever the sample rate.
class CoreFltz {
public:
    double prcss(double sample);
    void clear() { state = {}; }

private:
    std::array<double, 4> state{};
};

// Filters one stream of samples before its level is measured: either equal first-order sections that block DC
// and pass what lies above a frequency, or the fixed filter.
class CoreFltr {
public:
    enum iCfiltertype { highpass, rising };    // any other number is a high-pass

    explicit CoreFltr(int highestOrder);    // has a section for each two orders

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
    double scale = 1;       // of the whole sum
    double feedback = 1;    // of the last output within it
};
