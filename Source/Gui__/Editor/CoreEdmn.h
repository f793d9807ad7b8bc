#pragma once

#include "COptionMenu.h"
#include "CoreFrme.h"
#include "CoreSkel.h"
#include "PanelRecords.h"

// A pop-up menu of the character display: texts, some of them in sub-menus, and one that is the current
// choice. The display publishes them in properties of the effect, and there it hears what was chosen.
//
// `open`, `close` and `setrs` are called under the UI lock. `updte` comes on any thread, without the editor's
// lock. While the menu is up nothing waits: what is new is taken over when it is gone.
class CoreEdmn {
public:
    static constexpr long firstTag = 2000;    // a choice in menu n arrives as a change of firstTag + n

    // The layout says where the menu is on the panel; without a place it goes by the display's cells. The
    // effect may be null.
    CoreEdmn(CorePpwr* effect, int number, const SkinLayout& layout);
    ~CoreEdmn();

    void open(CoreSptr<CoreFrme> onFrame, CControlListener* listener);
    void updte();    // the display has armed or disarmed it
    void setrs();    // tells the display what was chosen, for the listener
    void close();

    int getmn() const { return number; }

private:
    void takeOver();
    std::vector<PopupItem> readEntries() const;
    bool popUp(const CPoint& corner);

    CorePpwr* const effect;
    const int number;
    const CRect area;          // empty: the display says where
    const bool withHeading;    // the first entry lists what stands beside the current choice

    CoreSmph lock;    // guards what follows. While the menu is up, its entries stay also without it
    CoreSptr<CoreFrme> frame;    // while the window is open
    std::unique_ptr<COptionMenu> root;
    PopupItem heading;
    bool up = false, outdated = false;
};
