#pragma once

#include <cstdint>

struct xcb_connection_t;
struct xkb_context;
struct xkb_keymap;
struct xkb_state;

// Translates key codes of the X server to those that CFrame::captureKeys lists.
class Keyboard {
public:
    explicit Keyboard(xcb_connection_t* connection);
    ~Keyboard();
    Keyboard(const Keyboard&) = delete;
    Keyboard& operator=(const Keyboard&) = delete;

    void readLayout();                                  // must be called again when the layout changes
    int key(uint8_t code, uint16_t modifiers) const;    // returns 0 for keys that captureKeys doesn't list
    bool isEscape(uint8_t code, uint16_t modifiers) const;

private:
    uint32_t symbol(uint8_t code, uint16_t modifiers) const;

    xcb_connection_t* connection;
    xkb_context* context;
    xkb_keymap* layout = nullptr;
    xkb_state* state = nullptr;
};
