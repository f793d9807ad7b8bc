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

    ProgramRequests requests;
    HostValues values{requests};
    KeptState kept;
};

}

// The user undoes a change while the state with this change is being read, or is made without the lost
// engine. That state must not be kept. Its values must still be sent to the engine that replaces a lost one,
// until a kept state has them.
TEST_F(KeptStates, aRestoredStateWinsOverOneThatIsBeingRead)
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

TEST_F(KeptStates, aSaveDuringARestoreReturnsTheRestoredState)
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
TEST_F(KeptStates, theNextEngineGetsEarlierStatesFirstUntilANewOneIsRead)
{
    using States = std::vector<std::string>;
    restores("one");
    restores("two");
    restores("three");
    EXPECT_EQ(kept.copy().states, (States{"one", "two", "three"}));
    EXPECT_TRUE(KeptState::Renewal(kept, values).baseFor(news()))
        << "a save without the engine needs them all";
    ASSERT_TRUE(reads("all"));
    EXPECT_EQ(kept.copy().states, States{"all"});
    KeptState::Restoring(kept, "in an engine that can't be lost", first, false);
    EXPECT_EQ(kept.copy().states.size(), 1);
}

// While an engine is lost, adding news takes a temporary engine each time. A host that saves often must not
// wait for that again and again.
TEST_F(KeptStates, theSameChangesAreAddedToAStateOnce)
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
    ASSERT_TRUE(reads("of the next engine, which lacks the news"));
    EXPECT_TRUE(KeptState::Renewal(kept, values).baseFor(news()));
}

// A preset is chosen without a server. While a save adds it to the kept state, the next engine already starts
// from the state before it. If that engine is lost, too, the one after it must still load the preset.
TEST_F(KeptStates, aPresetThatTheNextEngineLacksIsStillLoaded)
{
    ASSERT_TRUE(reads("before"));
    requests.ask(ProgramRequests::hostMenu, 1);
    {
        KeptState::Renewal newer(kept, values);
        ASSERT_TRUE(newer.baseFor(news()));
        newer.add("with the preset", news());
    }
    EXPECT_EQ(kept.copy().lastRequest, requests.last());
    ASSERT_TRUE(reads("of the next engine"));
    EXPECT_EQ(kept.copy().lastRequest, first);
}

// The temporary engine may lack files that only the server has. So a state without news must stay as it is.
TEST_F(KeptStates, aStateWithoutNewChangesStaysAsItIs)
{
    values.set(0, 0.25f);
    requests.ask(ProgramRequests::client, 1);
    KeptState::Renewal newer(kept, values);
    EXPECT_TRUE(newer.baseFor(news()));
    ASSERT_TRUE(newer.beginReading() && newer.keep("with the next program", requests.last()));
    EXPECT_FALSE(newer.baseFor(news()));
    KeptState::Restoring(kept, "undone", requests.beginState(), false);
    EXPECT_FALSE(newer.baseFor(news()));
    kept.countAnew();    // the effect opens again, and this is its first request
    EXPECT_TRUE(newer.baseFor(news()));
}

TEST_F(KeptStates, eachThreadOfAHostHasItsOwnCopyOfTheState)
{
    ASSERT_TRUE(reads("one"));
    const std::string& text = kept.state();
    std::jthread([&] {
        reads("two");
        EXPECT_EQ(kept.state(), "two");
    }).join();
    EXPECT_EQ(text, "one");
}

// Reading a state from a server takes long, so it must be worth it.
TEST_F(KeptStates, aStateIsOnlyReadWhenAChangeHasEnded)
{
    KeptState::Settings now;
    const auto isDue = [&] { return kept.isDue(now); };
    EXPECT_FALSE(isDue());
    now.values[0] = 0.25f;
    EXPECT_FALSE(isDue());
    now.values[0] = 0.75f;
    EXPECT_FALSE(isDue());
    EXPECT_TRUE(isDue());
    EXPECT_TRUE(isDue()) << "it hasn't been kept yet";
    kept.note(now);
    EXPECT_FALSE(isDue());
    now.programs = {1};
    EXPECT_TRUE(isDue()) << "another program is read at once";
    kept.note(now);
    now.panelOpen = true;
    isDue();
    kept.note(now);
    EXPECT_TRUE(isDue()) << "the panel changes more than these settings";
}
