#pragma once

#include "CoreGfun.h"
#include "CoreParm.h"

// A low-frequency oscillator of a program. Once a period it reads a waveform at its phase and publishes that
// and its rate. It takes no lock: whoever changes its settings keeps that apart from updating.
class CoreLfo_ {
public:
    struct Settings {
        double minrate = 0, maxrate = 0;    // Hz
        double ratequantize = 0;            // rates are multiples of 60 / (tempo × this); off unless above 0
        CoreAnsx ratename{};                // moves the rate between its two ends
        CoreAnsx shape{};                   // a waveform's key
        double phasefactor = 0;             // degrees, where it starts
        CoreAnsx phasename{};               // moves the phase from 0 up to the factor
    };

    CoreLfo_(const CoreSptr<DataSrce>& sources, CoreSptr<CoreSrce> output, CoreSptr<CoreSrce> rateOutput);

    void setvl(const Settings& settings);
    Settings& settings() { return current; }    // what is changed here is heard after `start`
    void setmn(double rate);                    // the minimum; raises the maximum where needed, and starts
    void setmx(double rate);
    void start();      // takes the settings, and begins anew
    void restart();    // from the phase factor

    void updte(double seconds, double beatsPerMinute);    // once a period

    const CoreParm& getrt() const { return rate; }

private:
    Settings current;
    CoreParm rate, phaseShift;
    const CoreGfun* waveform;
    const uint64_t firstNumber;    // of its own: two of them aren't random in step
    CoreGfun::FUNEXTENSION last;
    double phase = 0;    // one cycle is 2; wrapped only where it is read
    double lastShift = 0;
    CoreSptr<CoreSrce> output, rateOutput;
};
