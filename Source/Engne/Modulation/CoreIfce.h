#pragma once

#include "CoreBlnk.h"
#include "CoreSmph.h"
#include "CoreSrce.h"

#include <algorithm>
#include <optional>

// A control of a program, moved by the host, the editor or the display. It writes its value into a source.
// Positions run from 0 to 1, values from the control's minimum to its maximum. Any thread may call it.
//
// A control has two banks of values. The normal bank drives the source; the alternate bank is a scratch bank
// that a client can switch to. Arguments named `normal` choose the normal bank or, if false, the bank in use.
// A bank can't be moved before a valid value was loaded into it.
//
// A held control has a fixed position. Calls with `respectHold` return that position, and change nothing.
class CoreIfce {
public:
    struct Settings {
        double minimum = -1;
        double maximum = 1;
        bool hasTop = true;    // false for gains, which programs may set above the maximum
        CoreAnsx label;
        CoreAnsx unit;
        CoreSptr<CoreSrce> source;
        double value = 0;
        CoreSptr<CoreBlnk> blink;              // null: the control shows no movement
        std::optional<double> heldPosition;    // position of a held control
    };
    enum Movement : short { none, above, below, equal };    // how the value compares with the loaded value

    explicit CoreIfce(Settings settings);

    void setiv(double value, bool valid, bool normal, bool respectHold);    // loads a value
    void setiv(bool valid);                      // sets whether the normal bank's value is valid
    void frcvl(double position, bool normal);    // loads a position without writing the source
    void setvl(double position, bool normal);    // moves the control
    void mswhl(int notches);    // moves the control by the mouse wheel; fast turns count more
    void settf(int steps) { wheelStep = 1.0 / std::max(steps, 1); }    // sets how many notches span the range

    double getvl(bool normal, bool respectHold) const;    // returns the position
    double getiv(bool normal) const;                      // returns the value
    bool isval(bool normal) const;                        // returns whether a valid value was loaded
    bool isalt() const;                                   // returns whether the alternate bank is in use

    // Returns the movement to show. In the normal bank it blinks, except for 3 seconds after each change.
    Movement getml();
    Movement getll() const;    // returns what getml returned last

    void mode_(bool alternate);    // switches the bank; the alternate bank starts in the middle of the range
    // Saves the position for rcall. While the normal bank is in use, each move does so, too.
    void bckup(bool respectHold);
    void rcall(bool respectHold);    // moves the normal bank to the saved position

    void setcp(short index);    // sets which displayed parameter shows the control; -1: none
    short getcp() const;
    void setpa(double value) { auxiliary = value; }    // stores the position that the host was told last
    double getpa() const { return auxiliary; }
    const CoreAnsx& getlb() const { return settings.label; }
    const CoreAnsx& getun() const { return settings.unit; }

    // Returns where a drag of the pointer to x, y moves a position, and stores the pointer in `lastX` and
    // `lastY`.
    static double getnh(double position, int& lastX, int& lastY, int x, int y);

private:
    struct Bank {
        double value = 0;
        double reference = 0;    // the loaded value
        Movement movement = none;
        Movement shown = none;    // what getml returned last
        bool valid = false;
    };
    Bank& bank(bool normal) { return banks[normal ? 0 : current]; }
    const Bank& bank(bool normal) const { return banks[normal ? 0 : current]; }
    double positionOf(const Bank& bank) const;
    double valueAt(double position) const;
    void move(Bank& bank, double position);

    const Settings settings;
    mutable CoreSmph lock;
    Bank banks[2];
    int current = 0;
    bool blinks = true;
    double steadyUntil = 0;           // seconds of the blink clock at which blinking begins again
    double backup = 0;                // position for rcall
    short displayedParameter = -1;    // index; -1: none
    std::atomic<double> wheelStep = 1.0 / 128;
    std::atomic<double> auxiliary = -2;    // the position that the host was told last; -2: none yet
};
