#pragma once

#include "CoreFrto.h"
#include "Kernel.h"

// The impulse response of a stream (CoreFrtn), cut into partitions. There can be several versions of it: a
// block of input uses the version that was current when the block began, until the block's last product is
// done. Meanwhile, the next response is written into another version. The first version lies in the section's
// own pool, and the others in its spare pool (SparePool), as most responses never change. With a single
// version, the stream must not overwrite a partition that a block still needs.
class CoreFrtm {
public:
    struct CoreIrcl {
        CoreFrtb partitions;
        int users = 0;    // how many blocks still need this version
    };

    CoreFrtm(const CoreFflc& section, int partitionSize, int partitions, int versions);

    // Makes room for a new response. Returns false while no block has begun with the last response.
    bool setnj();
    CoreFrtb& getnj() { return current->partitions; }    // returns the partitions for the new response
    bool isLatest(const CoreIrcl* version) const { return version == current; }
    bool hasSingleVersion() const { return versions.size() == 1; }

    CoreIrcl* setbs();                                     // returns the version for a block that begins now
    void ustbs(CoreIrcl* version) { --version->users; }    // ends a block's use of its version
    void clear();                                          // silences all versions

private:
    std::vector<CoreIrcl> versions;
    CoreIrcl* current;
    bool waiting = false;
};
