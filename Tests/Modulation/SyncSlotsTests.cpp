/*
 * Checks numbered slots that carry audio elements or single values from one chain to another. A
 * writer puts an element in one call, channel by channel or in limited parts, and readers see it
 * once it is complete. A reader calls begin, copies with get__ and then calls end__, and it must
 * skip the copy if begin returns false. Each element also has a sync point, which can be moved to
 * a position in the reader's block. The last test runs a writer and a reader on two threads.
 */
#include "CoreVcsy.h"

#include <array>
#include <gtest/gtest.h>
#include <thread>

namespace {

struct Slots : testing::Test {
    CoreVcsy slots{std::make_shared<CorePool>(), 4};
    const std::array<double, 4> left{1, -2, 3, 4};
    const std::array<double, 4> right{5, 6, 7, 8};

    // Samples that get__ doesn't write keep the -9, so a test can tell "nothing was read" from
    // silence, which is 0.
    std::array<double, 6> samples(short slot, short channel, long position, long count)
    {
        std::array<double, 6> read;
        read.fill(-9);
        if (slots.begin(slot)) {
            slots.get__(slot, channel, position, count, 6, read.data());
            slots.end__(slot);
        }
        return read;
    }
};
using Samples = std::array<double, 6>;

}

TEST_F(Slots, carryElementsBetweenChains)
{
    slots.put__(0, -1, left.data(), right.data(), 4, 1, 2, true);    // inverted, as sample 1 is negative
    // Sample 1 of the left channel is -2, so the gain 2 becomes -2 for both channels: 1 gives -2
    // and 5 gives -10. Reads past the end are filled with zeros.
    EXPECT_EQ(samples(0, 0, 0, 4), (Samples{-2, 4, -6, -8, 0, 0}));
    EXPECT_EQ(samples(0, 1, 2, 9), (Samples{-14, -16, 0, 0, 0, 0}));
    // A read that starts at the end, position 4 of 4, leaves the buffer untouched.
    EXPECT_EQ(samples(0, 0, 4, 4)[0], -9);

    slots.put__(0, -1, left.data(), right.data(), 2, 0, 0, false);    // gain 0 leaves the samples unscaled
    EXPECT_EQ(samples(0, 1, 0, 4), (Samples{5, 6, 0, 0, 0, 0}));

    slots.clear(0);
    EXPECT_FALSE(slots.begin(0));
}

TEST_F(Slots, showAnElementWrittenInPartsOnceItIsComplete)
{
    const std::array<double, 4> old{9, 9, 9, 9};
    for (const bool disturbed : {false, true}) {    // another writer interferes, if `true`
        SCOPED_TRACE(disturbed);
        slots.reserve(0, 4);
        slots.put__(0, -1, old.data(), old.data(), 4, 0, 1, false);
        CoreVcsy::Writing element{left.data(), right.data(), 4, 1, true}, other{old.data(), old.data(), 4};
        // With a limit of 3, this call can't finish the 4 samples. Readers must still get the old
        // element, not a mix of both.
        EXPECT_FALSE(slots.put__(0, element, 3));
        EXPECT_EQ(samples(0, 0, 0, 4), (Samples{9, 9, 9, 9, 0, 0}));
        if (disturbed) {
            EXPECT_FALSE(slots.put__(0, other, 1));
        }
        // The call that completes the element returns the slot's change count, and it clears the
        // pointers in `element` to show that nothing is left to write. This holds even if another
        // writer's part came in between.
        const std::optional<long> changes = slots.put__(0, element, 3);
        EXPECT_EQ(changes, slots.changes(0));
        EXPECT_EQ(element.left, nullptr);
        EXPECT_EQ(samples(0, 0, 0, 4), (Samples{-1, 2, -3, -4, 0, 0}));
        EXPECT_EQ(samples(0, 1, 0, 4), (Samples{-5, -6, -7, -8, 0, 0}));
    }
}

TEST_F(Slots, waitForBothChannels)
{
    slots.put__(1, 0, left.data(), nullptr, 2, 0, 1, false);
    EXPECT_FALSE(slots.begin(1));
    slots.put__(1, 1, right.data(), nullptr, 2, 0, 1, false);
    EXPECT_EQ(samples(1, 1, 0, 2)[1], 6);
    slots.put__(1, 0, left.data(), nullptr, 4, 0, 1, false);    // a longer channel clears the other one
    EXPECT_FALSE(slots.begin(1));
}

TEST_F(Slots, moveTheSyncPointToTheStartOfABlock)
{
    slots.put__(2, -1, left.data(), right.data(), 4, 2, 1, false);
    ASSERT_TRUE(slots.begin(2));
    EXPECT_EQ(slots.getof(2), 2);
    // Moving the sync point from 2 to 3 delays the element by 3 - 2 = 1 sample. A zero comes
    // first, and the last sample, 4, drops off the end.
    EXPECT_EQ(slots.setbk(2, 3), 1);
    slots.end__(2);
    EXPECT_EQ(samples(2, 0, 0, 4), (Samples{0, 1, -2, 3, 0, 0}));
    EXPECT_EQ(samples(2, 0, 2, 4), (Samples{-2, 3, 0, 0, 0, 0}));
    // A delay of 98 samples pushes the whole element out. The slot still counts as filled, so the
    // reader gets zeros instead of -9.
    slots.setbk(2, 100);
    EXPECT_EQ(samples(2, 0, 0, 4), Samples{});

    slots.setso(false);
    EXPECT_EQ(slots.getof(2), 0);
    EXPECT_EQ(slots.setbk(2, 3), 0);
}

TEST_F(Slots, carryValuesToo)
{
    EXPECT_EQ(slots.get__(3), 0);
    slots.put__(3, 0.5);
    EXPECT_EQ(slots.get__(3), 0.5);
    EXPECT_EQ(samples(3, 1, 0, 1)[0], -9) << "a value has one channel";
    slots.put__(3, -1, left.data(), right.data(), 1, 0, 1, false);
    EXPECT_EQ(samples(3, 1, 0, 1)[0], 5) << "an element replaces it, whatever its length";

    // These are the numbers just outside the four slots. Writing to them does nothing, and reading
    // finds them empty.
    for (const short outside : {-1, 4}) {
        slots.put__(outside, 0.5);
        slots.clear(outside);
        EXPECT_EQ(slots.get__(outside), 0);
        EXPECT_FALSE(slots.begin(outside));
    }
}

TEST_F(Slots, neverShowHalfAnElementToThreads)
{
    // The destructor of the jthread requests the stop and joins, also when ASSERT_EQ leaves the
    // test early. So the writer never outlives the slots that it uses.
    std::jthread writer([&](std::stop_token stop) {
        for (double value = 1; !stop.stop_requested(); ++value) {
            const std::array<double, 4> same{value, value, value, value};
            slots.put__(0, -1, same.data(), same.data(), 4, 0, 1, false);
            slots.clear(0);
        }
    });
    for (int i = 0; i < 20000; ++i)
        if (slots.begin(0)) {
            double pair[2][4];
            slots.get__(0, 0, 0, 4, 4, pair[0]);
            slots.get__(0, 1, 0, 4, 4, pair[1]);
            // The slot is released before the check, as a failing ASSERT_EQ returns at once and
            // would leave it held.
            slots.end__(0);
            // The writer puts one number into both channels, so the first left sample and the last
            // right one differ only if two elements were mixed.
            ASSERT_EQ(pair[0][0], pair[1][3]);
        }
}
