#pragma once

#include "CoreEnvf.h"
#include "StereoBuffer.h"

#include <array>
#include <atomic>

// The processor's meters. Whoever processes feeds them; what the display reads is published whole.
class LevelMeters {
public:
    enum Place { inputLeft, inputRight, outputLeft, outputRight, inputMono, wetMono, places };

    explicit LevelMeters(const CoreSptr<CorePool>& pool);

    void setmt(short mode, int rate);    // a type for the display's four; not while they are fed
    bool running() const { return displayed; }

    void feed(Place place, const double* samples, long count);
    void feed(Place place, Stereo samples, long count);                      // their middle
    double source(Place place) const { return followers[place].getbl(); }    // as programs read it
    void publish();                                                          // after each block

    double decibels(Place place) const { return levels[place]; }    // of the first four

private:
    std::vector<CoreEnvf> followers;
    bool displayed = false;    // the last one also runs without a display
    std::array<std::atomic<double>, 4> levels{};
};
