#pragma once

#include "KeyedTable.h"

// A function that makes one modulation value of others: a waveform at a phase, or a function of two inputs.
class CoreGfun : public KeyedRow {
public:
    // What a waveform needs of its last evaluation. Its owner writes all of it after each one.
    struct FUNEXTENSION {
        double phase = 0;    // as wrapped into -1 to 1
        double value = 0;
        uint64_t number = 0;    // random steps draw by it: who counts from the same one again gets the same
    };
    using Function = double (*)(double a, double b, const FUNEXTENSION* last);

    constexpr CoreGfun(std::string_view key, std::string_view label, Function function)
        : KeyedRow(key, label), function(function)
    {
    }
    constexpr CoreGfun(std::string_view key, Function function) : CoreGfun(key, key, function) {}

    // Inputs wrap into -1 to 1 and the result is limited to it, unless `unbounded`. A waveform takes its
    // phase as `a`, and the record; functions of two inputs need none.
    double xtfun(double a, double b, const FUNEXTENSION* last, bool unbounded) const;
    static double wrapped(double phase);    // into -1 to 1

private:
    Function function;
};

// Both groups of them: 0 holds the waveforms, 1 the functions of two inputs.
class DataGfun {
public:
    const CoreGfun* getgf(int group, const CoreAnsx& key) const;    // "Sine" or "a" for an unknown key
    int getnm(int group) const;
    void getgi(int group, std::vector<CoreAnsx>& labels, std::vector<CoreAnsx>& keys) const;
};
