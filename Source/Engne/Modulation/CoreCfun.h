#pragma once

#include "KeyedTable.h"

// A channel function of a route: copies, exchanges, scales, adds or recombines channels, a block at a time.
// It reads the route's source, or the present samples of its destination. Source and destination may be the
// same arrays.
class CoreCfun : public KeyedRow {
public:
    struct Parameters {
        int b = 0;       // index of a source channel, from 0
        int c = 0;       // index of a destination channel, from 0
        double d = 0;    // sets the gain of "fastgain+-": 1 / d if d is above 0, otherwise -d

        bool operator==(const Parameters&) const = default;
    };
    struct FUNEXTENSION {
        void* const* source = nullptr;    // an array of samples for each channel
        void* const* destination = nullptr;
        int frames = 0;
        bool doublePrecision = true;    // whether samples are doubles, not floats
        int channels = 0;               // channels that the route carries
        const Parameters* parameters = nullptr;
        int sourceCount = 0;         // arrays in `source`; further channels are silent; 0: no limit
        int destinationCount = 0;    // arrays in `destination`; further channels are dropped; 0: no limit
    };
    using Function = void (*)(const FUNEXTENSION&);

    constexpr CoreCfun(std::string_view key, std::string_view label, Function function)
        : KeyedRow(key, label), function(function)
    {
    }
    constexpr CoreCfun(std::string_view key, Function function) : CoreCfun(key, key, function) {}

    void xtfun(const FUNEXTENSION& route) const { function(route); }    // processes a block

private:
    Function function;
};

struct DataCfun : KeyedTable<CoreCfun> {
    DataCfun();
};
