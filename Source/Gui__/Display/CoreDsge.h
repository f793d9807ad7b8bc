#pragma once

#include "CoreDsed.h"
#include "CoreDspc.h"

class CorePpwr;

// The edit fields of the current page. While a field is armed, the panel's editor sends the typed keys to the
// display, not to the host.
class CoreDsge {
public:
    // The instance may be null.
    CoreDsge(CoreSptr<CoreDsbf> buffer, CoreSptr<CoreDspc> queue, CorePpwr* instance);

    void reset(int count);                        // makes new fields; the page then calls defne for each
    CoreSptr<CoreDsed> gettx(int index) const;    // returns a field, or null
    void clear() { fields.clear(); }

    void draw_();    // gives typed keys to the armed field, then draws all fields
    void focus(int column, int row, bool pressed);    // arms only the clicked field; (0, 0) is no click
    void release();                                   // disarms all fields
    // Called at the end of each pass. Gives the keys back to the host when the user has finished typing.
    void endPass();
    bool captures() const { return capture; }    // returns whether the display gets typed keys

private:
    std::string takeKeys();
    void setCapture(bool on);

    const CoreSptr<CoreDsbf> buffer;
    const CoreSptr<CoreDspc> queue;
    CorePpwr* const instance;
    std::vector<CoreSptr<CoreDsed>> fields;
    bool capture = false;
    int passesToWait = 0;    // passes to wait for more keys after the last field was disarmed
};
