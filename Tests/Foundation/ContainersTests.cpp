/*
 * Checks containers, pooled memory and shared elements at their edges: indices out of range, equal
 * keys, oversized requests and the release of the last owner. Memory is followed through the
 * pool's byte counts, one for what is allocated now and one for the highest amount so far. Weak
 * pointers show when a shared object is gone without keeping it alive.
 */
#include "AglbSiog.h"
#include "CoreArpl.h"
#include "CoreArrd.h"
#include "CoreArry.h"
#include "CoreList.h"
#include "CoreOo2w.h"
#include "CorePlel.h"
#include "CoreWave.h"

#include <climits>
#include <cstdint>
#include <gtest/gtest.h>
#include <thread>
#include <vector>

TEST(Arrays, anIndexOutOfRangeReadsADefaultAndIgnoresAWrite)
{
    CoreArry<int> numbers(2);
    numbers[1] = 7;
    numbers[2] = 9;
    numbers[-1] = 9;
    EXPECT_EQ(numbers[2], 0);
    numbers.grow_(4, 5);
    EXPECT_EQ(std::vector<int>(numbers.begin(), numbers.end()), (std::vector<int>{0, 7, 5, 5}));

    CoreArrb<int> withSpare(1);
    // Here a write out of range isn't lost: it lands in one spare element that all invalid indices
    // share, so -1 reads what 8 wrote.
    withSpare[8] = 3;
    EXPECT_EQ(withSpare[-1], 3);
    EXPECT_EQ(withSpare[0], 0);

    CoreArrd<int> growing;
    // Growth to 101 elements must not move the existing ones, or references held by callers would
    // dangle.
    int& first = growing[0];
    growing[100] = 1;
    EXPECT_EQ(&first, &growing[0]);
    EXPECT_EQ(growing.size(), 101u);
}

namespace {

// The value tells records with equal keys apart.
struct Record {
    CoreAnsx key;
    int value = 0;
};

}

TEST(SortedList, keepsEqualKeysInTheOrderOfTheirInsertion)
{
    CoreList<Record> list;
    EXPECT_EQ(list.bnsrc("A"), -1);
    EXPECT_EQ(list.bnget("A"), nullptr);
    int value = 0;
    for (const char* key : {"B", "A", "C", "B"})
        list.bnset(key)->value = ++value;

    // The list is now A2, B1, B4, C3. The search returns the position behind the last equal key,
    // while reading and removing take the last equal record itself.
    EXPECT_EQ(list.bnsrc("B"), 3);
    EXPECT_EQ(list.bnsrc("Z"), 4);
    EXPECT_EQ(list.bnget("B")->value, 4);
    EXPECT_TRUE(list.bnuns("B"));
    EXPECT_EQ(list.bnget("B")->value, 1);
    EXPECT_FALSE(list.bnuns("X"));

    // Index -1 appends, which gives A, B, C, D before the split at 2.
    list.set__(-1, true)->key = "D";
    CoreList<Record> upper;
    list.split(2, upper);
    EXPECT_EQ(list.size(), 2);
    EXPECT_EQ(upper.size(), 2);
    EXPECT_EQ(upper[0]->key, "C");
    EXPECT_EQ(upper[5], nullptr);
}

TEST(Pool, countsAllocatedMemoryUnderManyThreads)
{
    CorePool pool;
    std::vector<std::thread> threads;
    for (int t = 0; t < 8; ++t)
        threads.emplace_back([&] {
            for (int i = 1; i < 200; ++i) {
                auto* block = static_cast<double*>(pool.mallc(CorePool::doubles, i, "TEST"));
                EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % 64, 0u);
                EXPECT_EQ(block[i - 1], 0);
                // Leaves a mark, so that reused memory that isn't cleared fails the check for
                // zero.
                block[i - 1] = 1;
                pool.free_(block);
            }
        });
    for (auto& thread : threads)
        thread.join();
    EXPECT_EQ(pool.getma(), 0);
    // The peak is at least one largest block, 1592 bytes, and at most one such block per thread,
    // 12736.
    EXPECT_GE(pool.getxa(), 199 * 8);
    EXPECT_LE(pool.getxa(), 8 * 199 * 8);
}

TEST(Pool, aRequestThatIsTooLargeThrowsAnErrorWithItsSize)
{
    CorePool pool;
    try {
        pool.mallc(CorePool::doubles, INT_MAX, "TEST");
        FAIL();
    } catch (const CoreAnsx& message) {
        // INT_MAX · 8 bytes exceeds 32 bits, so the size must be computed in a wider type.
        EXPECT_EQ(message, "Memory request failed 17179869176");
    }
    EXPECT_EQ(pool.getma(), 0);
}

TEST(Pool, sharedArraysAreFreedWithTheirLastCopy)
{
    auto pool = std::make_shared<CorePool>();
    CoreArsp<double> first;
    first.init_(pool, CorePool::doubles, 10, "TEST");
    CoreArsp<double> second = first;
    first.init_(pool, CorePool::bytes, 16, "TEST");
    // 16 bytes hold two doubles. The second copy keeps the old 80 bytes alive, hence 96 in total.
    EXPECT_EQ(first.size(), 2);
    EXPECT_EQ(second.size(), 10);
    EXPECT_EQ(pool->getma(), 96);
    second.reset();
    EXPECT_EQ(pool->getma(), 16);
}

TEST(Waves, aCopyStaysInsideSourceAndTarget)
{
    auto pool = std::make_shared<CorePool>();
    CoreWave source(pool, 4, 2);
    CoreWave target(pool, 3, 1);
    for (int i = 0; i < 4; ++i)
        source.getwv(0)[i] = i + 1;
    // Both sides limit the 100 requested frames to two: the source has only 3 and 4 left, the
    // target only positions 1 and 2.
    target.copy_(1, 100, source, 2);
    EXPECT_EQ(std::vector<double>(target.getwv(0), target.getwv(0) + 3), (std::vector<double>{0, 3, 4}));
    EXPECT_EQ(target.getwv(1), nullptr);
}

TEST(SharedElements, allInstancesShareOnePoolUntilTheLastIsGone)
{
    auto first = AglbSiog::get__();
    auto second = AglbSiog::get__();
    EXPECT_EQ(first, second);
    const std::weak_ptr<CorePool> pool = first->pool;
    first.reset();
    EXPECT_FALSE(pool.expired());
    second.reset();
    EXPECT_TRUE(pool.expired());
}

TEST(SharedElements, ownersShareEqualElementsUntilTheLastReleasesThem)
{
    CorePlel registry;
    // Only the addresses matter; they identify the owners.
    const int owners[2] = {};
    const auto load = [&](const CoreAnsx& key, int owner, int value = 0) {
        return registry.addel(std::make_shared<int>(value), 100, key, &owners[owner]);
    };
    CoreSptr<int> first = load("a.wav", 0);
    CoreSptr<int> second = load("a.wav", 1);
    EXPECT_EQ(first, second);
    EXPECT_NE(load("a.wav", 0), first);    // an owner shares only elements of other owners
    EXPECT_NE(load("b.wav", 1), first);
    EXPECT_EQ(*load("a.wav", 1, 7), 7);    // the file has changed since the first load
    // The temporary elements above are gone, and the shared one counts once.
    EXPECT_EQ(registry.getma(), 100);

    first.reset();
    EXPECT_EQ(load("a.wav", 1), second);
    // The registry itself must not keep an element alive.
    const std::weak_ptr<int> last = second;
    second.reset();
    EXPECT_TRUE(last.expired());
}
