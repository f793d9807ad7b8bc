#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <fstream>
#include <random>
#include <span>
#include <string>
#include <vector>

// A test of random sequences of user actions, here called deeds. A Walker carries out each deed, and then
// compares the program with a small model. Its function surprise() returns the difference, or an empty
// string. When a sequence fails, the test shortens and prints it.
//
// Environment variables change the test: WALK_SEED=1000 sets the first seed, WALK_LENGTH=50 the number of
// deeds in each sequence, and WALK_MINUTES=60 how long the test runs at least. With WALK_WAY=FILE, the test
// repeats a printed sequence from a file.
template <class Walker>
class Walk {
public:
    struct Deed {
        const char* words;
        // `number`, 0 to 999, selects an object or a variant of the deed.
        void (*act)(Walker& walker, unsigned number);
    };

    explicit Walk(std::span<const Deed> deeds) : deeds(deeds) {}

    // Carries out at least `walks` sequences of `length` deeds, each with a new Walker. The test ends with
    // the first failure.
    void go(int walks, int length) const
    {
        const unsigned first = given("WALK_SEED", 0);
        const auto end = Clock::now() + std::chrono::minutes(given("WALK_MINUTES", 0));
        unsigned seed = first;
        for (; seed < first + walks || Clock::now() < end; ++seed) {
            const char* const told = std::getenv("WALK_WAY");
            const Way way = told ? wayIn(told) : someWay(seed, given("WALK_LENGTH", length));
            if (const std::string surprise = surpriseOn(way); surprise != "") {
                ADD_FAILURE() << "Seed " << seed << ": " << surprise << "\n\n" << shortest(way);
                return;
            }
        }
        if (std::getenv("WALK_MINUTES"))
            std::printf("No surprise with the seeds %u to %u\n", first, seed - 1);
    }

private:
    using Clock = std::chrono::steady_clock;
    struct Step {
        const Deed* deed;
        unsigned number;
    };
    using Way = std::vector<Step>;

    static unsigned given(const char* name, unsigned otherwise)
    {
        const char* const text = std::getenv(name);
        return text ? static_cast<unsigned>(std::strtoul(text, nullptr, 10)) : otherwise;
    }

    Way wayIn(const char* file) const
    {
        Way way;
        std::ifstream lines(file);
        for (std::string words, number; std::getline(lines, words, '(') && std::getline(lines, number);)
            for (const Deed& deed : deeds)
                if (words == std::string(deed.words) + " ")
                    way.push_back({&deed, static_cast<unsigned>(std::stoul(number))});
        return way;
    }

    Way someWay(unsigned seed, unsigned length) const
    {
        std::mt19937 random(seed);
        Way way(length);
        for (auto& [deed, number] : way) {
            deed = &deeds[random() % deeds.size()];
            number = static_cast<unsigned>(random() % 1000);
        }
        return way;
    }

    std::string surpriseOn(const Way& way, int tries = 1) const
    {
        std::string surprise;
        for (; tries > 0 && surprise == ""; --tries) {
            Walker walker;
            for (auto step = way.begin(); step != way.end() && surprise == ""; ++step) {
                step->deed->act(walker, step->number);
                surprise = walker.surprise();
            }
        }
        return surprise;
    }

    // Removes deeds while the sequence still fails, for up to 5 minutes. Returns the remaining deeds and the
    // failure. Faults between threads don't appear in every run. So each sequence is tried as often as the
    // whole one needed to fail again.
    std::string shortest(Way way) const
    {
        const auto end = Clock::now() + std::chrono::minutes(5);
        int tries = 1;
        std::string surprise;
        while ((surprise = surpriseOn(way, tries)) == "" && Clock::now() < end)
            tries *= 3;
        for (size_t count = way.size(); count > 0; count /= 2)
            for (size_t at = 0; at + count <= way.size() && Clock::now() < end;) {
                Way shorter = way;
                const auto from = shorter.begin() + static_cast<long>(at);
                shorter.erase(from, from + static_cast<long>(count));
                if (const std::string found = surpriseOn(shorter, tries); found != "") {
                    surprise = found;
                    way = std::move(shorter);
                } else {
                    at += count;
                }
            }
        std::string text;
        for (const auto& [deed, number] : way)
            text += std::string(deed->words) + " (" + std::to_string(number) + ")\n";
        return text + surprise;
    }

    const std::span<const Deed> deeds;
};
