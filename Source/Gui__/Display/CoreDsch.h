#pragma once

#include <cstdint>

// A cell of the character display. Blinking cells are blank half of the time, and all blink together.
class CoreDsch {
public:
    void setvl(char newCharacter, int newFont, bool newBlink)
    {
        character = newCharacter;
        font = static_cast<int8_t>(newFont);
        blink = newBlink;
    }

    int getch() const { return character; }    // returns codes above 127 as negative numbers
    int getfn() const { return font; }
    bool getbl() const { return blink; }
    int getvl(bool clockOn) const { return blink && !clockOn ? ' ' : character; }    // visible character

private:
    char character = ' ';
    int8_t font = 3;    // 3: no character begins in this cell
    bool blink = false;
};
