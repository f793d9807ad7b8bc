#pragma once

#include "COptionMenu.h"
#include "CoreFrme.h"
#include "CoreSkel.h"
#include "PanelRecords.h"

// A pop-up menu of the character display. Its entries are texts, some of them in sub-menus, and one may be
// the current choice. The display publishes the texts as a property of the effect, and gets the user's choice
// through another property.
//
// `open`, `close` and `setrs` are called under the UI lock, `updte` on any thread, also without the editor's
// lock. `updte` doesn't wait for an open menu: new entries are taken over when the menu has closed.
class CoreEdmn {
public:
    static constexpr long firstTag = 2000;    // menu n is the control with the tag firstTag + n

    // The skin's layout gives the menu's area on the panel. If the layout has no area, the display gives an
    // area in cells. The effect may be null.
    CoreEdmn(CorePpwr* effect, int number, const SkinLayout& layout);
    ~CoreEdmn();

    void open(CoreSptr<CoreFrme> onFrame, CControlListener* listener);
    void updte();    // takes over the display's entries; without entries, the menu doesn't open
    void setrs();    // tells the display which entry was chosen; called by the listener
    void close();

    int getmn() const { return number; }

private:
    void takeOver();
    std::vector<PopupItem> readEntries() const;
    bool popUp(const CPoint& corner);    // returns whether an entry was chosen

    CorePpwr* const effect;
    const int number;
    const CRect area;          // area on the panel; if it is empty, the display gives an area in cells
    const bool withHeading;    // the first entry has a sub-menu with the current choice and its neighbours

    CoreSmph lock;    // guards the members below, but not the entries of an open menu, which don't change
    CoreSptr<CoreFrme> frame;    // null while the window is closed
    std::unique_ptr<COptionMenu> root;
    PopupItem heading;
    bool up = false, outdated = false;    // the menu is open; the display has changed the entries meanwhile
};
