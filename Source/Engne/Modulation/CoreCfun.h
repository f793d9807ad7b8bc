#pragma once

#include "KeyedTable.h"

// A channel function: what a route does between the channels of its source and those of the place it leads
// to. It copies, exchanges, adds or recombines them, a block at a time, in place too.
class CoreCfun : public KeyedRow {
public:
    struct Parameters {
        int b = 0;    // a source channel
        int c = 0;    // a destination channel
        double d = 0;

        bool operator==(const Parameters&) const = default;
    };
    struct FUNEXTENSION {
        void* const* source = nullptr;    // an array of samples for each channel
        void* const* destination = nullptr;
        int frames = 0;
        bool doublePrecision = true;    // or floats
        int channels = 0;               // that the route carries
        const Parameters* parameters = nullptr;
        int sourceCount = 0;         // how many arrays there really are: others read as silence, and
        int destinationCount = 0;    // nothing is written to them. 0: enough of them
    };
    using Function = void (*)(const FUNEXTENSION&);

    constexpr CoreCfun(std::string_view key, std::string_view label, Function function)
        : KeyedRow(key, label), function(function)
    {
    }
    constexpr CoreCfun(std::string_view key, Function function) : CoreCfun(key, key, function) {}

    void xtfun(const FUNEXTENSION& route) const { function(route); }

private:
    Function function;
};

struct DataCfun : KeyedTable<CoreCfun> {
    DataCfun();
};
