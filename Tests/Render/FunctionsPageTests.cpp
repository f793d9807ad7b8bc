/*
 * Holds the reference page to the code: the words that each chapter explains must be exactly the
 * keys that the matching table offers. Each table writes its labels and keys into two lists, of
 * which only the keys are kept. A function that is added, renamed or removed on one side alone
 * makes the test fail.
 */
#include "CoreBgfn.h"
#include "CoreCfun.h"
#include "CoreDlgf.h"
#include "CoreGfun.h"
#include "CorePgfn.h"
#include "CoreRgfn.h"
#include "Files.h"
#include "FollowerTypes.h"
#include "PageWords.h"

namespace {

template <class List>
Words keysOf(List list)    // `list` writes the labels and the keys of a table
{
    std::vector<CoreAnsx> labels, keys;
    list(labels, keys);
    Words words;
    for (const CoreAnsx& key : keys)
        words.insert(key.str());
    return words;
}

template <class Table>
Words keysOf()
{
    return keysOf([](auto& labels, auto& keys) { Table().getgs(labels, keys); });
}

Words group(int number)
{
    return keysOf([&](auto& labels, auto& keys) { DataGfun().getgi(number, labels, keys); });
}

// A number without a type of its own gives the same object as `off`, so comparing addresses finds
// the numbers that have one. `off` would fail that comparison itself and is therefore put in
// first.
Words followerTypes()
{
    Words numbers{std::to_string(FollowerType::off)};
    for (int number = 0; number < 1000; ++number)
        if (&FollowerType::of(number) != &FollowerType::of(FollowerType::off))
            numbers.insert(std::to_string(number));
    return numbers;
}

}

TEST(FunctionsPage, explainsAllFunctions)
{
    const std::string page = readFile(PAGES "Reference.md").value();
    const struct {
        const char* chapter;
        Words words;
    } tables[] = {
        {"### Functions of two sources", group(1)},
        {"### Stereo functions", keysOf<DataBgfn>()},
        {"### Curves of clippers", keysOf<DataPgfn>()},
        {"### Times of the delay", keysOf<DataDlgf>()},
        {"### Functions of measured data", keysOf<DataRgfn>()},
        {"### Functions of routes", keysOf<DataCfun>()},
        {"## Shapes of oscillators", group(0)},
        {"## Types of followers", followerTypes()},
    };
    for (const auto& [chapter, words] : tables) {
        SCOPED_TRACE(chapter);
        expectSameWords(explainedIn(chapterOf(page, chapter)), words);
    }
}
