#pragma once

#include "CoreRgfn.h"
#include "CoreVctr.h"

// A node of a RAW section's tree. It mixes curves of measured data in place of responses, for raw function
// units and clippers to read. The root can also turn the first value of its mix into a modulation source.
class CoreRvct : public CoreVctr {
public:
    struct Publication {
        CoreAnsx target;    // a source
        CoreAnsx functionKey;
        bool unbounded = false;
    };

    // With a publication, nodes only mix first values.
    CoreRvct(const Services& services, const Settings& settings, std::vector<Element> elements,
             const std::optional<Publication>& publication);

    void setre(int index, long length, std::span<const double> curve);    // goes on with its last value

    // The whole tree, from its root
    void chncp(long length) { makeMixes(length, length); }
    void chnup(int rate);
    std::span<const double> values() const { return {mixed().left, static_cast<size_t>(length())}; }

private:
    CoreSptr<CorePool> pool;
    const CoreRgfn* function = nullptr;
    CoreSptr<CoreSrce> target;    // none without a function
    bool unbounded = false;
    std::optional<double> lastValue;
};
