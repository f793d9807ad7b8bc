#pragma once

#include "CoreBlnk.h"
#include "CoreSmph.h"
#include "CoreSrce.h"

#include <algorithm>
#include <optional>

// A control of a program for a mix or a gain. The host, the editor and the display can change it. It writes
// its value into a modulation source. Positions range from 0 to 1, and values from the control's minimum to
// its maximum. Any thread may call it.
//
// A control has two values, a normal and an alternate one. Only the normal value sets the source. A client
// can switch to the alternate value. An argument `normal` selects the normal value or, if false, the value in
// use. Until a valid number is loaded into one of the two, setvl, mswhl and rcall don't change that one.
//
// A held control has a fixed position. Calls with `respectHold` return that position, and change nothing.
class CoreIfce {
public:
    struct Settings {
        double minimum = -1;
        double maximum = 1;
        bool hasTop = true;    // whether setvl stops at the maximum; false for gains
        CoreAnsx label;
        CoreAnsx unit;
        CoreSptr<CoreSrce> source;
        double value = 0;
        CoreSptr<CoreBlnk> blink;              // null: the control has no indicator
        std::optional<double> heldPosition;    // none: the control isn't held
    };
    enum Movement : short { none, above, below, equal };    // how the value compares with the loaded value

    explicit CoreIfce(Settings settings);

    void setiv(double value, bool valid, bool normal, bool respectHold);    // loads a value
    void setiv(bool valid);                      // sets whether the normal value is valid
    void frcvl(double position, bool normal);    // loads a position without changing the modulation source
    void setvl(double position, bool normal);    // changes the position
    void mswhl(int notches);    // changes the position by the mouse wheel, in proportion to `notches` squared
    void settf(int steps) { wheelStep = 1.0 / std::max(steps, 1); }    // sets how many notches span the range

    double getvl(bool normal, bool respectHold) const;    // returns the position
    double getiv(bool normal) const;                      // returns the value
    bool isval(bool normal) const;                        // returns whether a valid value was loaded
    bool isalt() const;                                   // returns whether the alternate value is in use

    // Returns what the control's indicator shows. While the normal value is in use, it blinks, except for 3
    // seconds after each change.
    Movement getml();
    Movement getll() const;    // returns what getml returned last

    void mode_(bool alternate);    // switches to a value; the alternate one starts in the middle of the range
    // Saves the position for rcall. While the normal value is in use, setvl and mswhl also save it.
    void bckup(bool respectHold);
    void rcall(bool respectHold);    // sets the normal value to the saved position

    void setcp(short index);    // sets the index of the CorePrm_ that describes this control; -1: none
    short getcp() const;
    void setpa(double value) { auxiliary = value; }    // stores the position last exchanged with the host
    double getpa() const { return auxiliary; }
    const CoreAnsx& getlb() const { return settings.label; }
    const CoreAnsx& getun() const { return settings.unit; }

    // Returns the position after the pointer was dragged from `lastX`, `lastY` to x, y. Stores x and y in
    // `lastX` and `lastY`.
    static double getnh(double position, int& lastX, int& lastY, int x, int y);

private:
    struct Value {
        double now = 0;
        double loaded = 0;
        Movement movement = none;
        Movement shown = none;    // what getml returned last
        bool valid = false;
    };
    Value& value(bool normal) { return values[normal ? 0 : current]; }
    const Value& value(bool normal) const { return values[normal ? 0 : current]; }
    double positionOf(const Value& value) const;
    double valueAt(double position) const;
    void move(Value& value, double position);

    const Settings settings;
    mutable CoreSmph lock;
    Value values[2];    // the normal and the alternate one
    int current = 0;    // index of the value in use
    bool blinks = true;
    double steadyUntil = 0;           // time on the blink clock when blinking resumes, in seconds
    double backup = 0;                // position that rcall restores
    short displayedParameter = -1;    // index; -1: none
    std::atomic<double> wheelStep = 1.0 / 128;
    std::atomic<double> auxiliary = -2;    // position last exchanged with the host; -2: none yet
};
