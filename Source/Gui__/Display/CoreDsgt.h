#pragma once

#include "CoreDstx.h"

// The value selectors of the page that shows. With `linked`, the program's first control picks one of them,
// whose value then follows the second control, and the third where it has a list and a range.
class CoreDsgt {
public:
    CoreDsgt(CoreSptr<CoreDsbf> buffer, CoreSptr<CoreVdsp> engine, CorePpwr* host);    // the host may be null

    // New selectors, to be defined. Pages call it with (n, true, true, 1), or with (0, false, false, -1) for
    // none. `alternate` puts the program's controls aside, so that the panel's knobs move the selectors
    // instead.
    void reset(int count, bool alternate, bool linked, int font);
    CoreSptr<CoreDstx> gettx(int index) const;    // empty outside
    void clear() { elements.clear(); }

    void draw_();                          // each pass
    void focus(int x, int y, bool arm);    // picks the selector at a place
    void focus(int index);
    void unarm();
    void setmx(int index, int control);    // binds a selector to a control
    bool gettm() const { return linked; }

    int ct2tx(double control) const;    // which selector a control's value means
    double tx2ct(int index) const;      // and back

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
