#pragma once

#include "CoreRgfn.h"
#include "CoreVctr.h"

// A node of the tree of a RAW section, which describes measured data in a program file. Mixes curves, not
// impulse responses. The program's raw functions (CoreRfun) read the mix. The root can also write the first
// value of the mix to a modulation source.
class CoreRvct : public CoreVctr {
public:
    struct Publication {
        CoreAnsx target;    // name of the modulation source that gets the value
        CoreAnsx functionKey;
        bool unbounded = false;
    };

    // With a `publication`, the node only mixes the first value of each curve.
    CoreRvct(const Services& services, const Settings& settings, std::vector<Element> elements,
             const std::optional<Publication>& publication);

    // Sets the curve of an element. A curve shorter than `length` is extended with its last value.
    void setre(int index, long length, std::span<const double> curve);

    // Call these operations on the root, for the whole tree. chncp allocates the mixes. chnup updates the
    // mixes. With a `publication`, it also writes the first value to the modulation source.
    void chncp(long length) { makeMixes(length, length); }
    void chnup(int rate);
    std::span<const double> values() const { return {mixed().left, static_cast<size_t>(length())}; }

private:
    CoreSptr<CorePool> pool;
    const CoreRgfn* function = nullptr;
    CoreSptr<CoreSrce> target;    // null without a publication
    bool unbounded = false;
    std::optional<std::pair<double, double>> last;    // first value of the mix, and the function's result
};
