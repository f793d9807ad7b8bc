/*
 * Replaces the global allocation operators with ones that can be told to fail after a number of
 * allocations. The test creates an instance with none allowed, then one, then two, until an
 * attempt succeeds.
 */
#include "Instance.h"
#include "TestModel.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <limits>
#include <new>

namespace {

constexpr int unlimited = std::numeric_limits<int>::max();
int allocationsLeft = unlimited;

}

[[gnu::noinline]] void* operator new(std::size_t size)
{
    // The highest value means no limit and isn't counted down. With 2 left, two allocations
    // succeed and the third throws.
    if (allocationsLeft < unlimited && --allocationsLeft < 0)
        throw std::bad_alloc();
    if (void* memory = std::malloc(size))
        return memory;
    throw std::bad_alloc();
}

[[gnu::noinline]] void operator delete(void* memory) noexcept
{
    std::free(memory);
}

[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept
{
    std::free(memory);
}

TEST(DuvraAllocations, aFailedAllocationLeavesNoInstance)
{
    const std::string model = TestModel(2, 2, "gated", {1, 2}).json();
    for (int kind : {0, 1}) {
        DuvraInstance* instance = nullptr;
        int allocations = 0;
        for (; !instance; ++allocations) {
            allocationsLeft = allocations;
            dvrabridge_initi(&instance, kind, false, 2, 512, model.data(), 44100, 48000, model.size());
            // The limit is lifted at once, so that the test's own allocations can't fail.
            allocationsLeft = unlimited;
        }
        EXPECT_GT(allocations, 20);
        int latency;
        EXPECT_GT(dvrabridge_getla(instance, &latency), 0);
        dvrabridge_freei(instance);
    }
}
