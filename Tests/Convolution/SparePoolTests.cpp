#include "SparePool.h"

#include "CoreArpl.h"
#include "ResidentMemory.h"
#include "Soon.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <sys/mman.h>
#include <vector>

TEST(SparePoolThreads, holdsMemoryOnlyWhileItIsUsed)
{
    constexpr long size = 64 << 20, few = size / 4;    // `few` leaves room for a sanitizer's own memory
    const auto pool = std::make_shared<CorePool>();
    const auto spare = std::make_shared<SparePool>(pool);
    const long before = residentBytes();
    const auto holds = [&] { return residentBytes() - before; };

    CoreArpl<char> block, small;
    block.init_(spare, CorePool::chars, size, "TEST");
    small.init_(spare, CorePool::chars, 100, "TEST");
    EXPECT_EQ(pool->getma(), size + 100);
    EXPECT_EQ(block[size / 2], 0);
    EXPECT_LT(holds(), few);

    for (const bool atOnce : {false, true, false}) {
        atOnce ? spare->take() : spare->use();
        spare->await();
        block[size / 2] = 7;
        EXPECT_TRUE(atOnce ? holds() > size - few : soon([&] { return holds() > size - few; }));
        EXPECT_EQ(block[size / 2], 7);
        spare->rest();
        EXPECT_TRUE(soon([&] { return holds() < few; }));
    }

    block.reset();
    small.reset();
    EXPECT_EQ(pool->getma(), 0);
}

// Counts the block's pages that are in memory. The memory of the whole process would include a sanitizer's.
static long residentPages(char* block, long size)
{
    constexpr long page = 4096;
    std::vector<unsigned char> pages(size / page);
    EXPECT_EQ(mincore(block, size, pages.data()), 0);
    return std::ranges::count_if(pages, [](unsigned char flags) { return flags & 1; });
}

// The thread that releases the memory may not notice a very short use. It must still release the memory.
TEST(SparePoolThreads, releasesItsMemoryAfterAVeryShortUse)
{
    constexpr long size = 64 << 20;
    const auto pool = std::make_shared<CorePool>();
    const auto first = std::make_shared<SparePool>(pool), second = std::make_shared<SparePool>(pool);
    CoreArpl<char> other, block;
    other.init_(first, CorePool::chars, size, "TEST");
    block.init_(second, CorePool::chars, size, "TEST");
    for (int round = 0; round < 5; ++round) {
        first->use();
        second->use();
        std::fill_n(block.begin(), size / 8, 7);
        second->rest();
        first->rest();
        EXPECT_TRUE(soon([&] { return residentPages(block.begin(), size) == 0; })) << round;
    }
}

TEST(SparePoolThreads, losesNoDataWhenUsedAgainDuringTheReleaseOfItsMemory)
{
    constexpr long size = 64 << 20, page = 4096;
    const auto spare = std::make_shared<SparePool>(std::make_shared<CorePool>());
    CoreArpl<char> block;
    block.init_(spare, CorePool::chars, size, "TEST");
    for (int round = 0; round < 20; ++round) {
        spare->take();
        const long whole = residentBytes(), given = round % 8 * (size / 8);
        spare->rest();
        while (residentBytes() > whole - given / 2)    // waits until half of `given` is released
            ;
        spare->use();
        spare->await();
        for (long at = size - page; at >= 0; at -= page)    // backwards: the preparing thread goes forwards
            block[at] = 7;
        spare->take();    // waits until the preparing thread has finished
        for (long at = 0; at < size; at += page)
            ASSERT_EQ(std::exchange(block[at], 0), 7) << round;
    }
}
