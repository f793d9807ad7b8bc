#pragma once

#include "CoreAnsx.h"
#include "CoreButl.h"
#include "CoreSptr.h"

#include <atomic>
#include <optional>
#include <vector>

// One modulation source: a named value from -1 (the bottom of its range) to 1. Units write the source that
// bears their name, parameters read it. Any thread may do either.
class CoreSrce {
public:
    explicit CoreSrce(CoreAnsx key, CoreAnsx label = {});

    void setvl(double newValue)    // "OFF" ignores it: every unbound parameter reads that source
    {
        if (!fixed)
            value.store(CoreButl::flush(newValue), std::memory_order_relaxed);
    }
    double getvl() const { return value.load(std::memory_order_relaxed); }
    const CoreAnsx& getky() const { return key; }
    const CoreAnsx& getlb() const;    // the key, when it has no label

private:
    CoreAnsx key;
    CoreAnsx label;
    bool fixed;
    std::atomic<double> value;
};

// The 114 sources of one program. Program files name them by key, other callers also by their place, so their
// order is fixed. Units keep the sources that they are bound to: look them up while loading, not while
// playing.
class DataSrce {
public:
    static constexpr const char* sCoff = "OFF";

    DataSrce();

    CoreSptr<CoreSrce> getsc(const CoreAnsx& key) const;    // "OFF" for a key that no source has
    CoreSptr<CoreSrce> getis(int index) const;              // "OFF" for an index outside
    int getgs() const { return static_cast<int>(sources.size()); }
    void getgi(std::vector<CoreAnsx>& labels, std::vector<CoreAnsx>& keys) const;    // of all, in order
    bool isact(const CoreAnsx& key) const;    // names a source other than "OFF"
    bool isils(const CoreAnsx& key) const;    // names a source, or is empty: otherwise it is a number
    void zero_();    // at the start of each program load; some sources keep what the last program left

    void read(std::vector<double>& values) const;             // of all, in order
    bool standAt(const std::vector<double>& values) const;    // nobody has written others since

private:
    struct Slot {
        CoreSptr<CoreSrce> source;
        std::optional<double> afterLoad;
    };
    int indexOf(const CoreAnsx& key) const;    // -1 when there is none

    std::vector<Slot> sources;
};
