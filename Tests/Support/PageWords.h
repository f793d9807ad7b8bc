#pragma once

#include <gtest/gtest.h>

#include <regex>
#include <set>
#include <string>

using Words = std::set<std::string>;

// Returns the chapter of a page that begins with a heading, up to the next heading of the same level or
// above.
inline std::string chapterOf(const std::string& page, const std::string& heading)
{
    const size_t begin = page.find("\n" + heading + "\n");
    if (begin == std::string::npos)
        throw std::invalid_argument("the page has no " + heading);
    const std::string text = page.substr(begin + 1);
    std::smatch next;
    const std::string level = std::to_string(heading.find(' '));
    const std::regex nextHeading("\n#{1," + level + "} ");
    return std::regex_search(text, next, nextHeading) ? text.substr(0, next.position()) : text;
}

// Returns the words that tables explain: all that are in backticks in the first cells of their rows. A "|" in
// a word is written "\|" there.
inline Words explainedIn(const std::string& text)
{
    const std::regex firstCell("\n\\| *((?:[^|\n\\\\]|\\\\.)*) *\\|"), word("`([^`]+)`"), bar("\\\\\\|");
    Words words;
    for (std::sregex_iterator row(text.begin(), text.end(), firstCell), end; row != end; ++row) {
        const std::string cell = (*row)[1];
        for (std::sregex_iterator found(cell.begin(), cell.end(), word); found != end; ++found)
            words.insert(std::regex_replace((*found)[1].str(), bar, "|"));
    }
    return words;
}

// Fails for each word that only the page or only the program has.
inline void expectSameWords(const Words& onPage, const Words& inProgram)
{
    for (const std::string& word : inProgram)
        EXPECT_TRUE(onPage.contains(word)) << "the page doesn't explain " << word;
    for (const std::string& word : onPage)
        EXPECT_TRUE(inProgram.contains(word)) << "the program doesn't know " << word;
}
