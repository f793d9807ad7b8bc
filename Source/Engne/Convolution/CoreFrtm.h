#pragma once

#include "CoreFrto.h"
#include "Kernel.h"

// The impulse response of a stream (CoreFrtn), cut into partitions. Several versions can exist: a block of
// input uses the version that was current when the block began, while the next response is written into
// another version. If there is only one version, the stream must not overwrite a partition that a block still
// needs.
class CoreFrtm {
public:
    struct CoreIrcl {
        CoreFrtb partitions;
        int users = 0;    // number of blocks that still need this version
    };

    CoreFrtm(const CoreFflc& section, int partitionSize, int partitions, int versions);

    // Chooses the version that the next response is written to. Returns false if no block has begun since the
    // previous response.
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
