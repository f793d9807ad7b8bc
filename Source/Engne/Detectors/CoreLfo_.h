#pragma once

#include "CoreGfun.h"
#include "CoreParm.h"

// A low-frequency oscillator of a program. Each update computes the waveform's value at the current phase,
// and writes the value and the rate into modulation sources. The oscillator isn't thread-safe.
class CoreLfo_ {
public:
    struct Settings {
        double minrate = 0, maxrate = 0;    // Hz
        double ratequantize = 0;            // grid of the rate: 60 / (tempo × ratequantize) Hz; 0: no grid
        CoreAnsx ratename{};                // source that sets the rate, from `minrate` to `maxrate`
        CoreAnsx shape{};                   // a waveform's key
        double phasefactor = 0;             // start phase in degrees
        CoreAnsx phasename{};               // source that sets the phase shift, from 0 to `phasefactor`
    };

    CoreLfo_(const CoreSptr<DataSrce>& sources, CoreSptr<CoreSrce> output, CoreSptr<CoreSrce> rateOutput);

    void setvl(const Settings& settings);
    Settings& settings() { return current; }    // call `start` after changes
    void setmn(double rate);    // sets the lowest rate, raises the highest if it is lower, and restarts
    void setmx(double rate);    // sets the highest rate, lowers the lowest if it is higher, and restarts
    void start();               // applies the settings, and restarts
    void restart();             // goes back to the start phase

    void updte(double seconds, double beatsPerMinute);    // advances the phase; called once per update period

    const CoreParm& getrt() const { return rate; }

private:
    Settings current;
    CoreParm rate, phaseShift;
    const CoreGfun* waveform;
    const uint64_t firstNumber;    // seed of the random waveforms, different for each oscillator
    CoreGfun::FUNEXTENSION last;
    double phase = 0;    // 2 is a full cycle; the phase may exceed it
    double lastShift = 0;
    CoreSptr<CoreSrce> output, rateOutput;
};
