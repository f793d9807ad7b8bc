#pragma once

#include "CoreFrto.h"
#include "Kernel.h"

// A stream's impulse response, cut into partitions. It has versions: a block of input keeps the one that was
// current when it began until its last product is done, while the next response is written into another. Most
// responses never change, and never need the others. Where there is only one, the stream has to see to that.
class CoreFrtm {
public:
    struct CoreIrcl {
        CoreFrtb partitions;
        int users = 0;
    };

    CoreFrtm(const CoreFflc& section, int partitionSize, int partitions, int versions);

    // Makes room for a new response; false while the last one still waits for its first block.
    bool setnj();
    CoreFrtb& getnj() { return current->partitions; }    // where to write it
    bool isLatest(const CoreIrcl* version) const { return version == current; }
    bool hasOne() const { return versions.size() == 1; }

    CoreIrcl* setbs();                                     // the version for a block that begins now
    void ustbs(CoreIrcl* version) { --version->users; }    // that block is done
    void clear();

private:
    std::vector<CoreIrcl> versions;
    CoreIrcl* current;
    bool waiting = false;
};
