/*
 * Checks a message list with a fixed number of rows of limited width.
 */
#include "CorePmsg.h"

#include <gtest/gtest.h>

TEST(Messages, keepTheNewestRowsAndTheEndsOfLongOnes)
{
    CorePmsg messages(3, 5);
    EXPECT_EQ(messages.getrw(), 3);
    messages.addrw("abcde");
    EXPECT_EQ(messages.getri(), (std::vector<CoreAnsx>{"abcde", "", ""}));
    // The fourth row pushes out the first. An empty row counts too, and a long one loses its
    // beginning.
    for (const char* row : {"abcdefgh", "", "4"})
        messages.addrw(row);
    EXPECT_EQ(messages.getri(), (std::vector<CoreAnsx>{"defgh", "", "4"}));
    EXPECT_EQ(messages.getrw(2), "4");
    EXPECT_EQ(messages.getrw(3), "");
    EXPECT_EQ(messages.getrw(-1), "");

    messages.clear();
    messages.addrw("new");
    EXPECT_EQ(messages.getri(), (std::vector<CoreAnsx>{"new", "", ""}));
}
