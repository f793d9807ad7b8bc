#pragma once

#include "CoreBlnk.h"

// One cell of the character display. A blinking one is blank half of the time.
class CoreDsch {
public:
    explicit CoreDsch(const CoreBlnk* clock) : clock(clock) {}

    void setvl(char newCharacter, int newFont, bool newBlink)
    {
        character = newCharacter;
        font = static_cast<int16_t>(newFont);
        blink = newBlink;
    }
    void copy(const CoreDsch& other) { setvl(other.character, other.font, other.blink); }

    int getch() const { return character; }    // codes from 128 up are negative here
    int getfn() const { return font; }
    bool getbl() const { return blink; }
    int getvl() const { return blink && !clock->getvl() ? ' ' : character; }    // what shows now

private:
    const CoreBlnk* clock;    // the buffer's, for all cells
    int16_t font = 0;
    char character = ' ';
    bool blink = false;
};
