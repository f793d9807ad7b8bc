#pragma once

#include "CoreEnvf.h"
#include "StereoBuffer.h"

#include <algorithm>
#include <array>
#include <atomic>

// The processor's meters. Whoever processes feeds them; what the display reads is published whole. They take
// a good part of a block's time, so they rest while nobody reads them: for clients that is a moment after the
// last time, for a program as long as no unit is bound to a meter's source.
class LevelMeters {
public:
    enum Place { inputLeft, inputRight, outputLeft, outputRight, inputMono, wetMono, places };

    explicit LevelMeters(const CoreSptr<CorePool>& pool);

    // A type for the display's four, and another rate; not while they are fed.
    void setmt(short newMode, int rate);
    void setrt(int rate)
    {
        if (mode)
            setmt(*mode, rate);
    }
    void restart(bool detectorsToo);    // from silence
    bool isQuiet() const { return std::ranges::all_of(followers, &CoreEnvf::isQuiet); }
    bool running() const { return displayed; }
    void ask() { asked = true; }    // somebody reads them

    // Programs read them from these sources, in the order of the places.
    using Sources = std::array<CoreSptr<CoreSrce>, places>;
    void serve(const Sources& ofPrograms) { sources = ofPrograms; }
    bool serves(const CoreSptr<CoreSrce>& source) const
    {
        return std::ranges::find(sources, source) != sources.end();
    }
    void tell();    // the sources

    void feed(Place place, const double* samples, long count);
    void feed(Place place, Stereo samples, long count);                      // their middle
    double source(Place place) const { return followers[place].getbl(); }    // as programs read it
    void publish(long frames);                                               // after each block

    double decibels(Place place)    // of the first four
    {
        ask();
        return levels[place];
    }

private:
    void show();
    bool isRead(Place place) const { return bound[place] || asked || listening > 0; }

    std::vector<CoreEnvf> followers;
    std::optional<short> mode;    // none until somebody has chosen one
    bool displayed = false;       // the last one also runs without a display
    std::array<std::atomic<double>, 4> levels{};
    std::atomic<bool> asked = false;
    Sources sources;
    std::array<bool, places> bound{};    // a unit of the program reads it
    long listening = 0, patience = 0;    // frames
};
