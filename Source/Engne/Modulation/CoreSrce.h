#pragma once

#include "CoreAnsx.h"
#include "CoreButl.h"
#include "CoreSptr.h"

#include <atomic>
#include <optional>
#include <vector>

// A modulation source: a named value, mostly from -1 to 1. A program's units, such as oscillators, write the
// source that has their name. Inputs (CoreParm) read it. Any thread may read and write sources.
class CoreSrce {
public:
    explicit CoreSrce(CoreAnsx key, CoreAnsx label = {});

    void setvl(double newValue)    // sets the value; "OFF" never changes, as unbound inputs read it
    {
        if (!fixed)
            value.store(CoreButl::flush(newValue), std::memory_order_relaxed);
    }
    double getvl() const { return value.load(std::memory_order_relaxed); }
    const CoreAnsx& getky() const { return key; }
    const CoreAnsx& getlb() const;    // returns the key if there is no label

private:
    CoreAnsx key;
    CoreAnsx label;
    bool fixed;
    std::atomic<double> value;
};

// The 114 sources of one program. Program files name a source by its key, other callers also by its index, so
// the order of the sources is fixed.
class DataSrce {
public:
    static constexpr const char* sCoff = "OFF";

    DataSrce();

    CoreSptr<CoreSrce> getsc(const CoreAnsx& key) const;    // returns "OFF" for a key that no source has
    CoreSptr<CoreSrce> getis(int index) const;              // returns "OFF" for an index outside the list
    int getgs() const { return static_cast<int>(sources.size()); }
    void getgi(std::vector<CoreAnsx>& labels, std::vector<CoreAnsx>& keys) const;    // lists all, in order
    bool isact(const CoreAnsx& key) const;    // returns whether a source other than "OFF" has the key
    bool isils(const CoreAnsx& key) const;    // returns whether the text is a source's key or empty
    void zero_();    // resets the sources when a program load starts; some keep their values

    void read(std::vector<double>& values) const;             // copies all values, in order
    bool standAt(const std::vector<double>& values) const;    // returns whether the sources have these values

private:
    struct Slot {
        CoreSptr<CoreSrce> source;
        std::optional<double> resetValue;    // value that zero_ sets; none: unchanged
    };
    int indexOf(const CoreAnsx& key) const;    // returns -1 if no source has the key

    std::vector<Slot> sources;
};
