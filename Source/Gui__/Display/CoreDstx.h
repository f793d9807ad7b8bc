#pragma once

#include "CoreDsbf.h"
#include "CoreVdsp.h"

#include <span>

class CorePpwr;

// A value on a page, with its unit behind it: one text of a list, or a number of a range. Its position, from
// 0 to 1, follows one of the program's controls while it is bound to it, and the pointer while it is armed.
//
// With both a list and a range (dual), the one whose control moved last shows.
class CoreDstx {
public:
    void init_(CoreSptr<CoreDsbf> buffer, CoreSptr<CoreVdsp> engine,
               CorePpwr* host);    // the host may be null
    // Numbers have `decimals`, or 5 if that is negative, or none with `wholeNumbers`.
    void defne(int font, int column, int row, int width, const CoreAnsx& label, bool wholeNumbers,
               int decimals);

    void addel(const CoreAnsx& text);
    void setel(int index);
    void setel(std::span<const CoreAnsx> texts, int index);    // more texts
    void setel(std::span<const CoreAnsx> texts, double low, double high, bool showsList, int index,
               double value);
    void setrg(double low, double high, double value);
    void setrg(double value);

    int getel() const;                  // which text shows; 0 for a number
    CoreAnsx getel(int index) const;    // empty outside
    double getvl() const { return value; }
    void setvl(double newValue) { value = newValue; }
    bool isrng() const { return dual ? rangeActive : rangeMode; }

    // Has it changed since the last call? After defne it has, unless its value is 0; setun says that it
    // hasn't.
    bool ischg();
    void setun();

    void setmx(int control, bool push);         // binds it; below 0 unbinds. `push`: the control follows
    void setam(int control, bool alternate);    // its second control
    void setar(bool on);
    void updte();
    void draw_(int withFont);                     // below 0: its own
    bool ishre(int atColumn, int atRow) const;    // also right behind the value

private:
    // A control of the program, and what the selector made of it.
    struct Follower {
        int control = -1;
        double position = 0;
        double sent = 2;    // what the control reads while nobody moved it; 2: not known

        void push(CoreVdsp& engine);
        bool follow(CoreVdsp& engine);    // true when it moved
    };
    static double shareOf(double value, double low, double high);
    bool drag();
    CoreAnsx valueText() const;

    CoreSptr<CoreDsbf> buffer;
    CoreSptr<CoreVdsp> engine;
    CorePpwr* host = nullptr;
    CoreAnsx label;
    std::vector<CoreAnsx> elements;
    int column = 0, row = 0, width = 0, font = 0, decimals = -1;
    bool wholeNumbers = false;

    Follower first, second;
    double low = 0, high = 1;
    double value = 0;    // of a range the number, of a list the position
    double reported = 0;
    int pointerX = 0, pointerY = 0;    // where the drag was applied last
    bool changed = false;              // moved since the last report
    bool armed = false;
    bool bound = false;
    bool rangeMode = false;
    bool dual = false;
    bool rangeActive = false;
};
