#pragma once

#include "CoreDsmn.h"
#include "CoreSptr.h"

class CorePpwr;

// The pop-up menus. Menu 0 lists the programs, menu n the items of the skin's add-on n - 1. An armed one
// opens in the editor when its place is clicked.
class CoreDsgm {
public:
    explicit CoreDsgm(CorePpwr* host) : host(host) {}    // may be null

    void reset(int count);                       // all without entries; only the first has a tree
    void setmn(int menu);                        // gives one a tree
    CoreSptr<CoreDsmn> getmn(int menu) const;    // empty without a tree
    int getnb() const { return static_cast<int>(menus.size()); }
    void clear() { menus.clear(); }

    void arm__(bool armed, int menu, int itemsPerColumn, const CoreAnsx& heading, const CoreAnsx& choice);
    void arm__();    // those that are armed, anew
    void setrs(int menu, const CoreAnsx& choice);
    void setpd(CoreCnst::CorePmcd* table, int menu);

private:
    struct CoreMnlc {
        CoreSptr<CoreDsmn> menu;
        int itemsPerColumn = 0;
        CoreAnsx heading, choice;
        bool armed = false;
    };
    bool holds(int menu) const { return menu >= 0 && menu < getnb(); }
    void tellEditor(int menu) const;

    CorePpwr* const host;
    std::vector<CoreMnlc> menus;
    CoreSmph arming;    // guards the records, but not the trees: only passes change those
};
