#include "KeptState.h"

#include <gtest/gtest.h>

namespace {

constexpr RequestNumber first = RequestNumber::start;

// An effect without an engine: the tests say which states it reads and restores.
struct KeptStates : testing::Test {
    KeptState::Restoring restores(const std::string& state) { return {kept, state, first, true}; }
    bool reads(const std::string& state)
    {
        KeptState::Renewal newer(kept, values);
        return newer.beginReading() && newer.keep(state, first);
    }
    KeptState::News news() const { return {values.all(), requests.last()}; }

    const ProgramRequests requests;
    HostValues values{requests};
    KeptState kept;
};

}

// The user undoes a change while the state with this change is being read, or is made without the lost
// engine. That state must not be kept. Its values must still be sent to the engine that replaces a lost one,
// until a kept state has them.
TEST_F(KeptStates, ARestoredStateWinsOverOneThatIsBeingRead)
{
    values.set(0, 0.25f);
    values.handOver(0, first, [](float) {});
    KeptState::Renewal newer(kept, values);
    ASSERT_TRUE(newer.beginReading());
    restores("undone");
    EXPECT_FALSE(newer.keep("changed", first));
    EXPECT_EQ(kept.state(), "undone");
    EXPECT_TRUE(values.isAnyNewFor(first));

    ASSERT_TRUE(newer.baseFor(news()));
    restores("undone again");
    newer.add("changed", news());
    EXPECT_EQ(kept.state(), "undone again");

    ASSERT_TRUE(newer.beginReading() && newer.keep("with the values", first));
    EXPECT_FALSE(values.isAnyNewFor(first));
}

TEST_F(KeptStates, ASaveDuringARestoreReturnsThatState)
{
    ASSERT_TRUE(reads("before"));
    {
        const auto restoring = restores("session");
        EXPECT_FALSE(reads("half of the session"));
        EXPECT_FALSE(KeptState::Renewal(kept, values).baseFor(news()));
        EXPECT_EQ(kept.state(), "session");
    }
    EXPECT_TRUE(reads("after"));
}

// A restored state can leave out settings of the states before it.
TEST_F(KeptStates, TheNextEngineGetsEarlierStatesFirstUntilANewOneIsRead)
{
    using States = std::vector<std::string>;
    restores("one");
    restores("two");
    restores("three");
    EXPECT_EQ(kept.copy().states, (States{"one", "two", "three"}));
    ASSERT_TRUE(reads("all"));
    EXPECT_EQ(kept.copy().states, States{"all"});
}

// While an engine is lost, adding news takes a temporary engine each time. A host that saves often must not
// wait for that again and again.
TEST_F(KeptStates, TheSameNewsAreAddedOnce)
{
    ASSERT_TRUE(reads("without news"));
    for (const float value : {0.25f, 0.75f}) {
        values.set(0, value);
        {
            KeptState::Renewal newer(kept, values);
            ASSERT_TRUE(newer.baseFor(news())) << value;
            newer.add("with news", news());
        }
        EXPECT_FALSE(KeptState::Renewal(kept, values).baseFor(news())) << value;
        EXPECT_EQ(kept.state(), "with news");
    }
}
