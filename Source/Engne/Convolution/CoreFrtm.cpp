/*
 * Counts the blocks that use each version of a response, so that setnj can pick an unused one;
 * `waiting` then blocks further changes until setbs.
 */
#include "CoreFrtm.h"

#include <algorithm>

CoreFrtm::CoreFrtm(const CoreFflc& section, int partitionSize, int partitions, int count)
    : versions(count), current(versions.data())
{
    for (auto& version : versions)
        version.partitions = makeBlocks(&version == current || !section.spare ? section.pool : section.spare,
                                        partitionSize, partitions);
}

bool CoreFrtm::setnj()
{
    if (waiting)
        return false;
    // The incoming and the complete block hold at most two of three versions, so one is free.
    if (current->users > 0 && !hasSingleVersion())
        current = &*std::ranges::find(versions, 0, &CoreIrcl::users);
    return waiting = true;
}

CoreFrtm::CoreIrcl* CoreFrtm::setbs()
{
    waiting = false;
    ++current->users;
    return current;
}

void CoreFrtm::clear()
{
    for (auto& version : versions)
        for (auto& partition : version.partitions)
            partition.clear();
}
