#include "CoreDspc.h"

#include <gmock/gmock.h>

namespace {

CoreDspc::CoreMslc state(int32_t index, int32_t value)
{
    CoreDspc::CoreMslc message;
    message.kind = CoreDspc::CoreMslc::state;
    message.index = index;
    message.value = value;
    return message;
}

}

TEST(Messages, areTakenByKindAndIndex)
{
    constexpr auto kind = CoreDspc::CoreMslc::state;
    CoreDspc queue;
    for (const auto& [index, value] : {std::pair(-1, 1), {5, 2}, {7, 3}, {5, 4}, {5, 5}})
        queue.addms(state(index, value));

    CoreDspc::CoreMslc taken;
    EXPECT_FALSE(queue.getms(CoreDspc::CoreMslc::key, taken, true, -1));
    EXPECT_TRUE(queue.getms(kind, taken, false, 5));
    EXPECT_EQ(taken.value, 2);
    EXPECT_TRUE(queue.getms(kind, taken, true, 5));
    EXPECT_EQ(taken.value, 5);
    EXPECT_FALSE(queue.getms(kind, taken, true, 5));

    queue.addms(state(-1, 6));    // the queue holds 1, 3 and 6
    queue.clrms(kind, 2);
    EXPECT_TRUE(queue.getms(kind, taken, true, -1));
    EXPECT_EQ(taken.value, 1);

    for (int value = 0; value < 10'001; ++value)
        queue.addms(state(-1, value));
    EXPECT_TRUE(queue.getms(kind, taken, false, -1));
    EXPECT_EQ(taken.value, 1) << "the oldest goes when nobody takes any";
    queue.clrms(kind, -1);
    EXPECT_FALSE(queue.getms(kind, taken, false, -1));
}
