#pragma once

#include "CoreEnvf.h"
#include "StereoBuffer.h"

#include <algorithm>
#include <array>
#include <atomic>

// The processor's level meters. The thread that processes the sound feeds them, and then publishes the levels
// for the display. Meters take much processing time. So a meter only runs if the program uses its level, or
// if a client has read a level within the last two seconds.
class LevelMeters {
public:
    enum Place { inputLeft, inputRight, outputLeft, outputRight, inputMono, wetMono, places };

    explicit LevelMeters(const CoreSptr<CorePool>& pool);

    // setmt sets the type of the display's four meters (below 0: off) and the sample rate, setrt only the
    // rate. Don't call them while meters are fed.
    void setmt(short newMode, int rate);
    void setrt(int rate)
    {
        if (mode)
            setmt(*mode, rate);
    }
    void restart(bool detectorsToo);    // resets the levels; with `detectorsToo`, also the detectors
    bool isQuiet() const { return std::ranges::all_of(followers, &CoreEnvf::isQuiet); }
    bool running() const { return displayed; }
    void ask() { asked = true; }    // keeps the meters running for a client that reads them

    // The modulation sources from which programs read the levels, in the order of `Place`.
    using Sources = std::array<CoreSptr<CoreSrce>, places>;
    void serve(const Sources& ofPrograms) { sources = ofPrograms; }
    bool serves(const CoreSptr<CoreSrce>& source) const
    {
        return std::ranges::find(sources, source) != sources.end();
    }
    // Updates the levels that the program uses, and writes the levels into the modulation sources.
    void tell();

    void feed(Place place, const double* samples, long count);
    void feed(Place place, Stereo samples, long count);    // feeds the mean of both channels
    double source(Place place) const { return followers[place].getbl(); }    // returns the level for programs
    void publish(long frames);    // updates the display's levels, after `frames` frames were fed

    double decibels(Place place)    // returns the level of one of the display's meters
    {
        ask();
        return levels[place];
    }

private:
    void show();
    bool isRead(Place place) const { return bound[place] || asked || listening > 0; }

    std::vector<CoreEnvf> followers;
    std::optional<short> mode;    // type of the display's meters; empty until setmt is called
    bool displayed = false;       // whether the display's meters are on; else only wet sound is measured
    std::array<std::atomic<double>, 4> levels{};
    std::atomic<bool> asked = false;
    Sources sources;
    std::array<bool, places> bound{};    // for each level: whether the program uses it
    long listening = 0,                  // frames for which the meters still run for a client
        patience = 0;                    // `listening` is set to this if a client reads a level: two seconds
};
