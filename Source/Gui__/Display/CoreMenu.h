#pragma once

#include "CoreStte.h"

#include <vector>

// A menu bar: labels that lead to pages. Six labels show at a time. Where more labels follow, there is a
// marker in place of the outer label, and a click on the marker scrolls the bar. The text of a label is also
// the event that leads to its page.
class CoreMenu {
public:
    static constexpr int iCvisibleitems = 6;
    static constexpr int labelWidth = 10;    // columns of the display for each label
    static constexpr const char* sCleftscroll = "  <More ";
    static constexpr const char* sCrightscroll = "  More> ";

    void addit(int state, const CoreAnsx& text);
    void lead(CoreStte& states) const;    // adds rules that lead from any page to the labels' pages
    bool iskey(int state);                // marks a page as current; returns whether the bar has that page
    void scroll(bool forward);
    void getvl(int place, CoreAnsx& text, bool& plain) const;    // `plain` is false for the current page

private:
    struct Item {
        int state;
        CoreAnsx text;
        bool plain = true;
    };
    bool hasMore() const { return std::ssize(items) - first > iCvisibleitems; }

    std::vector<Item> items;
    int first = 0;
};
