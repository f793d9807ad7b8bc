#pragma once

#include "CoreDstx.h"

// The value selectors of the current page. With `linked`, the program's first control picks a selector. The
// picked selector follows the second control. If that selector has both a list and a range, its range follows
// the third control.
class CoreDsgt {
public:
    CoreDsgt(CoreSptr<CoreDsbf> buffer, CoreSptr<CoreVdsp> engine, CorePpwr* host);    // the host may be null

    // Makes new selectors; the page then calls defne for each. `alternate` switches the program's controls to
    // their other bank, so that the panel's knobs move the selectors, not the program. The picked selector
    // shows in `font`.
    void reset(int count, bool alternate, bool linked, int font);
    CoreSptr<CoreDstx> gettx(int index) const;    // returns a selector, or null
    void clear() { elements.clear(); }

    void draw_();                          // updates and draws all selectors; called once a pass
    void focus(int x, int y, bool arm);    // picks the selector at a place; `arm` starts a drag
    void focus(int index);                 // picks a selector
    void unarm();                          // ends all dragging
    void setmx(int index, int control);    // binds a selector to a control
    bool gettm() const { return linked; }

    int ct2tx(double control) const;    // returns the selector that a position of the first control picks
    double tx2ct(int index) const;      // returns the position, −1 to 1, that picks a selector

private:
    void pick(int index);

    const CoreSptr<CoreDsbf> buffer;
    const CoreSptr<CoreVdsp> engine;
    CorePpwr* const host;
    std::vector<CoreSptr<CoreDstx>> elements;
    int picked = -1;
    int font = -1;
    bool alternate = false;
    bool linked = false;
};
