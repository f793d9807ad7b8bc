#pragma once

#include "CoreDsbf.h"

// A text or number that is typed on the display. A click arms it, then keys edit it; Return, the end of the
// field or a click elsewhere end that. The page asks ischg in the same pass: setting a value hides a change.
class CoreDsed {
public:
    enum Kind { text, integer, decimal };
    enum Key : char { backspace = 8, enter = 13, end = 35, home, left, right = 39, insert = 45, erase };

    void init_(CoreSptr<CoreDsbf> buffer);
    // `whole`: a click empties the field. The place that takes clicks follows, until setrg moves it.
    void defne(int font, int cursorFont, int column, int row, int width, bool whole, Kind kind);
    void setx_(int newColumn) { column = newColumn; }    // of the text alone
    void setrg(int left, int top, int width, int height);
    void movea(bool hide) { hidden = hide; }

    // Ignored while the field is armed.
    void setvs(const CoreAnsx& text);
    void setvi(int number);
    void setvd(double number);
    CoreAnsx getvs() const { return value; }    // an edited one fills the field with blanks
    int getvi() const { return value.ToInt(); }
    double getvd() const { return value.ToDouble(); }
    bool ischg();    // has the user changed it since the last call?

    void updte(const CoreAnsx& keys);
    void draw_();
    bool ishre(int column, int row);    // also puts the cursor there
    void setar(bool on);
    bool getar() const { return armed; }
    bool valdt();    // rewrites a number as it is read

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
