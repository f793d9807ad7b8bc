#pragma once

#include "CoreGfun.h"
#include "CoreParm.h"

// A low-frequency oscillator of a program. Once per update period it reads a waveform at its phase, and
// writes the value and the rate into sources. It isn't thread-safe: the caller keeps changes of the settings
// and updates apart.
class CoreLfo_ {
public:
    struct Settings {
        double minrate = 0, maxrate = 0;    // Hz
        double ratequantize = 0;            // rates are multiples of 60 / (tempo × ratequantize); 0: any
        CoreAnsx ratename{};                // source that moves the rate from `minrate` to `maxrate`
        CoreAnsx shape{};                   // a waveform's key
        double phasefactor = 0;             // start phase in degrees
        CoreAnsx phasename{};               // source that moves the phase from 0 up to `phasefactor`
    };

    CoreLfo_(const CoreSptr<DataSrce>& sources, CoreSptr<CoreSrce> output, CoreSptr<CoreSrce> rateOutput);

    void setvl(const Settings& settings);
    Settings& settings() { return current; }    // call `start` after changes
    void setmn(double rate);    // sets the lowest rate, raises the highest where needed, and starts
    void setmx(double rate);    // sets the highest rate, lowers the lowest where needed, and starts
    void start();               // applies the settings, and begins anew
    void restart();             // goes back to the start phase

    void updte(double seconds, double beatsPerMinute);    // moves on; called once per update period

    const CoreParm& getrt() const { return rate; }

private:
    Settings current;
    CoreParm rate, phaseShift;
    const CoreGfun* waveform;
    const uint64_t firstNumber;    // seed of the random waveforms, different for each oscillator
    CoreGfun::FUNEXTENSION last;
    double phase = 0;        // one cycle is 2; may grow beyond that
    double lastShift = 0;    // phase shift at the last update
    CoreSptr<CoreSrce> output, rateOutput;
};
