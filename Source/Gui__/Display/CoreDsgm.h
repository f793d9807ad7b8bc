#pragma once

#include "CoreDsmn.h"
#include "CoreSptr.h"

class CorePpwr;

// The pop-up menus. Menu 0 is the program menu. Each other menu lists the picture sets of one add-on of the
// skin. An armed menu opens when the user clicks the menu's place on the panel.
class CoreDsgm {
public:
    explicit CoreDsgm(CorePpwr* instance) : instance(instance) {}    // the instance may be null

    void reset(int count);                       // makes new menus; only menu 0 has a tree of entries
    void setmn(int menu);                        // gives a menu a new, empty tree
    CoreSptr<CoreDsmn> getmn(int menu) const;    // returns a menu's tree, or null
    int getnb() const { return static_cast<int>(menus.size()); }
    void clear() { menus.clear(); }

    // Arms or disarms a menu for clicks, and notifies the editor.
    void arm__(bool armed, int menu, int itemsPerColumn, const CoreAnsx& heading, const CoreAnsx& choice);
    void arm__();                                       // sends all armed menus to the editor again
    void setrs(int menu, const CoreAnsx& choice);       // stores the choice to tick, for the next arm__()
    void setpd(CoreCnst::CorePmcd* table, int menu);    // sets the table from which editors read the menu

private:
    struct CoreMnlc {
        CoreSptr<CoreDsmn> menu;
        int itemsPerColumn = 0;
        CoreAnsx heading, choice;
        bool armed = false;
    };
    bool holds(int menu) const { return menu >= 0 && menu < getnb(); }
    void tellEditor(int menu) const;

    CorePpwr* const instance;
    std::vector<CoreMnlc> menus;
    CoreSmph arming;    // guards `menus`, but not the entries in the menus' trees
};
