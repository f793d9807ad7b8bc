#include "SparePool.h"

#include "CoreArpl.h"
#include "Soon.h"

#include <fstream>
#include <gtest/gtest.h>
#include <unistd.h>

namespace {

long residentBytes()
{
    long size = 0, pages = 0;
    std::ifstream("/proc/self/statm") >> size >> pages;
    return pages * sysconf(_SC_PAGESIZE);
}

}

TEST(SparePoolThreads, IsGivenOnlyToWhoAsks)
{
    constexpr long size = 64 << 20, few = size / 4;    // a sanitizer takes an eighth for itself
    const auto pool = std::make_shared<CorePool>();
    const auto spare = std::make_shared<SparePool>(pool);
    EXPECT_TRUE(spare->isReady());    // there is nothing to wait for
    const long before = residentBytes();

    CoreArpl<char> block, small;
    block.init_(spare, CorePool::chars, size, "TEST");
    small.init_(spare, CorePool::chars, 100, "TEST");
    EXPECT_EQ(pool->getma(), size + 100);
    EXPECT_EQ(block[size / 2], 0);
    block[size / 2] = 7;
    EXPECT_LT(residentBytes() - before, few);

    spare->ask(100);
    spare->ask(1000);    // it has been
    spare->passed(99);
    EXPECT_FALSE(spare->isReady());
    spare->passed(1);
    EXPECT_TRUE(spare->isReady());
    EXPECT_TRUE(soon([&] { return residentBytes() - before > size - few; }));
    EXPECT_EQ(block[size / 2], 7);

    block.reset();
    small.reset();
    EXPECT_EQ(pool->getma(), 0);
    EXPECT_LT(residentBytes() - before, few);
}
