#pragma once

#include "CoreBlnk.h"
#include "CoreSmph.h"
#include "CoreSrce.h"

#include <algorithm>
#include <optional>

// A control that the host, the editor or the display moves; it writes its value into a source. Positions run
// from 0 to 1, values from its minimum to its maximum. Any thread may call it at any time, the audio thread
// too.
//
// It has two banks of values. The normal one drives the source; the other is a scratch bank that a client can
// switch to. `normal` asks for the first, otherwise it is the current one. Until a bank has been given a
// valid value it can't be moved.
//
// A held control always reads the same position to those who respect that.
class CoreIfce {
public:
    struct Settings {
        double minimum = -1;
        double maximum = 1;
        bool hasTop = true;    // a gain hasn't: programs may begin above its maximum
        CoreAnsx label;
        CoreAnsx unit;
        CoreSptr<CoreSrce> source;
        double value = 0;
        CoreSptr<CoreBlnk> blink;    // none: it shows no movement
        std::optional<double> heldPosition;
    };
    enum Movement : short { none, above, below, equal };    // against the value that was loaded

    explicit CoreIfce(Settings settings);

    void setiv(double value, bool valid, bool normal, bool respectHold);    // loads a value
    void setiv(bool valid);                                                 // of the normal bank
    void frcvl(double position, bool normal);                               // without the source's knowledge
    void setvl(double position, bool normal);                               // moves it
    void mswhl(int notches);    // the same by the wheel: faster turns count more
    void settf(int steps) { wheelStep = 1.0 / std::max(steps, 1); }    // from end to end

    double getvl(bool normal, bool respectHold) const;    // the position
    double getiv(bool normal) const;                      // the value
    bool isval(bool normal) const;
    bool isalt() const;

    Movement getml();          // what to show now: steady for 3 seconds, then blinking
    Movement getll() const;    // what it answered last

    void mode_(bool alternate);      // switches the bank; the alternate one starts anew, in its middle
    void bckup(bool respectHold);    // until it is moved again: then that counts
    void rcall(bool respectHold);    // into the normal bank

    void setcp(short index);    // of the host parameter that it belongs to; -1: none
    short getcp() const;
    void setpa(double value) { auxiliary = value; }
    double getpa() const { return auxiliary; }
    const CoreAnsx& getlb() const { return settings.label; }
    const CoreAnsx& getun() const { return settings.unit; }

    // Where a drag of the pointer to x, y takes a position. It remembers the pointer.
    static double getnh(double position, int& lastX, int& lastY, int x, int y);

private:
    struct Bank {
        double value = 0;
        double reference = 0;
        Movement movement = none;
        Movement shown = none;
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
    double steadyUntil = 0;    // in seconds of the blink clock
    double backup = 0;
    short hostIndex = -1;
    std::atomic<double> wheelStep = 1.0 / 128;
    std::atomic<double> auxiliary = -2;
};
