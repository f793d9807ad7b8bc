#pragma once

#include <cstdint>

struct xcb_connection_t;
struct xkb_context;
struct xkb_keymap;
struct xkb_state;

// Turns X key codes into what the character display understands; see CFrame::captureKeys.
class Keyboard {
public:
    explicit Keyboard(xcb_connection_t* connection);
    ~Keyboard();
    Keyboard(const Keyboard&) = delete;
    Keyboard& operator=(const Keyboard&) = delete;

    void readLayout();                                  // again after the user has switched it
    int key(uint8_t code, uint16_t modifiers) const;    // 0: none that anybody waits for
    bool isEscape(uint8_t code, uint16_t modifiers) const;

private:
    uint32_t symbol(uint8_t code, uint16_t modifiers) const;

    xcb_connection_t* connection;
    xkb_context* context;
    xkb_keymap* layout = nullptr;
    xkb_state* state = nullptr;
};
