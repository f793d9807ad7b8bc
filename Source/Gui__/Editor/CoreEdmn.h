#pragma once

#include "COptionMenu.h"
#include "CoreFrme.h"
#include "CoreSkel.h"
#include "PanelRecords.h"

// A pop-up menu of the character display. Its entries are texts, some of them in sub-menus, and one may be
// the current choice. The display publishes the texts as a property of the instance, and gets the user's
// choice through another property.
//
// The caller of `open`, `close` and `setrs` must hold the UI lock. Any thread may call `updte`. If the menu
// is open, it reads its new entries when it closes.
class CoreEdmn {
public:
    static constexpr long firstTag = 2000;    // menu n is the control with the tag firstTag + n

    // A press on the menu's area opens the menu. If the layout doesn't give this area, the display gives it
    // in cells. The instance may be null.
    CoreEdmn(CorePpwr* instance, int number, const SkinLayout& layout);
    ~CoreEdmn();

    void open(CoreSptr<CoreFrme> onFrame, CControlListener* listener);
    void updte();    // reads the menu's entries from the display; a menu without entries doesn't open
    void setrs();    // sends the chosen entry to the display; called by the listener
    void close();

    int getmn() const { return number; }

private:
    void takeOver();
    std::vector<PopupItem> readEntries() const;
    bool popUp(const CPoint& corner);    // returns whether an entry was chosen

    CorePpwr* const instance;
    const int number;
    const CRect area;          // area that opens the menu, in pixels; if empty, the display gives it in cells
    const bool withHeading;    // whether a sub-menu at the top lists the current choice and its neighbours

    CoreSmph lock;               // guards the members below, except for the entries of an open menu
    CoreSptr<CoreFrme> frame;    // null while the window is closed
    std::unique_ptr<COptionMenu> root;
    PopupItem heading;
    bool up = false,         // whether the menu is open
        outdated = false;    // whether the entries must be read again when the menu closes
};
