#include "Synchronisation.h"

#include <gtest/gtest.h>

TEST(Synchronisation, findsTheSyncPointOfEachMode)
{
    using Signal = std::vector<double>;
    const Signal wave = {0, 0.2, -0.9, 0.5, 0.5, -0.1, 0.8, 0};
    const Signal late = {0, 0, 0, 0, 0, 0.3, 0, 0.8};
    const Signal negative = {0, 0, -0.4, 0, -0.2, 0, 0, 0};
    const Signal silent(8);
    struct Case {
        const char* name;
        SyncSearch search;
        const Signal &left, &right;
        int index, displacement;
        long expected;
    };
    const Case cases[] = {
        {"the highest", {}, wave, wave, 0, 0, 6},
        {"of an inverted section", {.positive = false}, wave, wave, 0, 0, 2},
        {"of the right channel", {{.balance = 1}}, wave, late, 0, 0, 7},
        {"the magnitude where nothing is above 0", {}, negative, negative, 0, 0, 2},
        {"then of a later one the first point", {}, negative, negative, 1, 0, 3},
        {"silence", {}, silent, silent, 0, 0, -1},
        {"moved, but not past the start", {}, negative, negative, 0, -5, 0},
        {"nor the end", {}, late, late, 0, 5, 7},
        {"raw", {{.raw = true}}, wave, wave, 0, 4, 0},
        {"both ears: equal peaks are the left one's", {{.hrtf = true}}, wave, late, 0, 0, 6},
        {"both ears", {{.hrtf = true}}, negative, late, 0, 0, 7},
        {"first peak", {{.firstPeakThreshold = 0.4, .firstPeak = true}}, wave, wave, 0, 0, 3},
        {"first peak above nothing", {{.firstPeak = true}}, wave, wave, 0, 0, 1},
        {"first peak never inverts",
         {.alignment = {.firstPeak = true}, .positive = false},
         wave,
         wave,
         0,
         0,
         1},
        {"first above a part of the peak", {{.train = true}, 0.5}, wave, wave, 0, 0, 3},
        {"that can't be exceeded", {{.train = true}, 1}, wave, wave, 0, 0, 0},
        {"train", {{.train = true}, 0.5}, wave, wave, 1, 0, 3},
        {"train, the first one", {{.train = true}}, wave, wave, 0, 0, 6},
        {"between the channels' peaks", {{.balance = 0.25, .jitter = true}}, negative, late, 0, 0, 1},
    };
    for (const Case& c : cases)
        EXPECT_EQ(c.search.synch({c.left, c.right, c.index, c.displacement}, 3), c.expected) << c.name;

    EXPECT_FALSE(SyncSearch::inphs(wave));
    EXPECT_TRUE(SyncSearch::inphs(late));
    EXPECT_FALSE(SyncSearch::inphs(silent));
}
