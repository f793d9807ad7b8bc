#pragma once

#include "CoreDstx.h"

// The value selectors of the current page. With `linked`, the program's controls operate the selectors:
// control 0 picks a selector, and control 1 changes its value. If the selector has both a list and a range,
// control 1 changes the text, and control 2 the number.
class CoreDsgt {
public:
    // The instance may be null.
    CoreDsgt(CoreSptr<CoreDsbf> buffer, CoreSptr<CoreVdsp> engine, CorePpwr* instance);

    // Makes new selectors; the page must then call defne for each. With `alternate`, the program's controls
    // use a second set of values, so that the panel's knobs change the selectors, not the sound. The picked
    // selector is drawn in `font`.
    void reset(int count, bool alternate, bool linked, int font);
    CoreSptr<CoreDstx> gettx(int index) const;    // returns a selector, or null
    void clear() { selectors.clear(); }

    void draw_();                          // updates and draws all selectors; called once a pass
    void focus(int x, int y, bool arm);    // picks the selector at a place; `arm` starts a drag
    void focus(int index);                 // picks a selector
    void unarm();                          // ends all dragging
    void setmx(int index, int control);    // binds a selector to a control
    bool gettm() const { return linked; }

    int ct2tx(double control) const;    // returns the selector that control 0 picks at this value, −1 to 1
    double tx2ct(int index) const;      // returns the value of control 0 that picks this selector

private:
    void pick(int index);

    const CoreSptr<CoreDsbf> buffer;
    const CoreSptr<CoreVdsp> engine;
    CorePpwr* const instance;
    std::vector<CoreSptr<CoreDstx>> selectors;
    int picked = -1;
    int font = -1;
    bool alternate = false;
    bool linked = false;
};
