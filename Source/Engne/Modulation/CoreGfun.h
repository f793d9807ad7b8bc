#pragma once

#include "KeyedTable.h"

// A function that computes a modulation value: a waveform at a phase, or a function of two inputs.
class CoreGfun : public KeyedRow {
public:
    // The last evaluation of a waveform, which random waveforms read. The caller must update this record
    // after each evaluation.
    struct FUNEXTENSION {
        double phase = 0;       // wrapped into -1 to 1
        double value = 0;       // the result
        uint64_t number = 0;    // seed and counter of the random waveforms: equal numbers give equal values
    };
    using Function = double (*)(double a, double b, const FUNEXTENSION* last);

    constexpr CoreGfun(std::string_view key, std::string_view label, Function function)
        : KeyedRow(key, label), function(function)
    {
    }
    constexpr CoreGfun(std::string_view key, Function function) : CoreGfun(key, key, function) {}

    // Evaluates the function. Unless `unbounded`, it wraps the inputs into -1 to 1, and limits the result to
    // that range. For a waveform, `a` is the phase; random waveforms also need `last`.
    double xtfun(double a, double b, const FUNEXTENSION* last, bool unbounded) const;
    static double wrapped(double phase);    // returns the phase wrapped into -1 to 1

private:
    Function function;
};

// The tables of all functions: group 0 holds the waveforms, group 1 the functions of two inputs.
class DataGfun {
public:
    // Returns the function with this key, or the group's first function if the key is unknown.
    const CoreGfun* getgf(int group, const CoreAnsx& key) const;
    int getnm(int group) const;    // returns the number of functions in a group
    // Lists the functions of a group.
    void getgi(int group, std::vector<CoreAnsx>& labels, std::vector<CoreAnsx>& keys) const;
};
