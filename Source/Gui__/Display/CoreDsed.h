#pragma once

#include "CoreDsbf.h"

// An edit field: a text or number that the user types on the display. A click arms the field, which then
// takes the typed keys. Return, a key at the field's end or a click elsewhere disarms the field. Before a
// page sets a new value, it has to call ischg. Otherwise the page never learns of the user's change.
class CoreDsed {
public:
    enum Kind { text, integer, decimal };
    enum Key : char { backspace = 8, enter = 13, end = 35, home, left, right = 39, insert = 45, erase };

    void init_(CoreSptr<CoreDsbf> buffer);
    // Sets the field's place and kind. With `whole`, a click empties the field. The field takes clicks at
    // this place, unless setrg is called afterwards.
    void defne(int font, int cursorFont, int column, int row, int width, bool whole, Kind kind);
    void setx_(int newColumn) { column = newColumn; }        // moves the field, not its area for clicks
    void setrg(int left, int top, int width, int height);    // sets only the area that takes clicks
    void movea(bool hide) { hidden = hide; }

    // Set the value, unless the user is editing the field.
    void setvs(const CoreAnsx& text);
    void setvi(int number);
    void setvd(double number);

    CoreAnsx getvs() const { return value; }    // an edited text has trailing blanks
    int getvi() const { return value.ToInt(); }
    double getvd() const { return value.ToDouble(); }
    bool ischg();    // returns whether the user has finished a change since the last call

    void updte(const CoreAnsx& keys);    // takes typed keys
    void draw_();
    bool ishre(int column, int row);    // returns whether a click hits the field, and moves the cursor there
    void setar(bool on);                // arms or disarms the field for typed keys
    bool getar() const { return armed; }
    bool valdt();    // gives a number its usual form, such as 7 for 007; always returns true

private:
    struct Line;
    void take(Line& line, char key);
    void finish();
    void set(const CoreAnsx& text);

    CoreSptr<CoreDsbf> buffer;
    CoreAnsx value, committed;
    int cursor = 0;
    int column = 0, row = 0, width = 0;
    int clickLeft = 0, clickTop = 0, clickWidth = 0, clickHeight = 0;
    int font = 0, cursorFont = 1;
    Kind kind = text;
    bool armed = false;
    bool whole = false;
    bool edited = false;
    bool inserting = false;
    bool hidden = false;
};
