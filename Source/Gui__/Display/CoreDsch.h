#pragma once

#include <cstdint>

// One cell of the character display. A blinking one is blank half of the time, all of them together.
class CoreDsch {
public:
    void setvl(char newCharacter, int newFont, bool newBlink)
    {
        character = newCharacter;
        font = static_cast<int8_t>(newFont);
        blink = newBlink;
    }

    int getch() const { return character; }    // codes from 128 up are negative here
    int getfn() const { return font; }
    bool getbl() const { return blink; }
    int getvl(bool clockOn) const { return blink && !clockOn ? ' ' : character; }    // what shows

private:
    char character = ' ';
    int8_t font = 3;    // nobody wrote here
    bool blink = false;
};
