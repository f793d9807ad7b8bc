#pragma once

#include "AEffGUIEditor.h"
#include "CFrame.h"
#include "CoreTthh.h"

#include <bitset>
#include <chrono>
#include <cmath>

struct xcb_connection_t;
struct xcb_screen_t;

// What the X server shows of a picture: a window whose background is a copy of it, so that the server
// paints by itself whatever comes to light. Places are in pixels of the frame.
class ShownPicture {
public:
    struct Place {
        double x = 0, y = 0;
        uint32_t parent = 0;    // 0: on the screen, above all windows
    };
    ShownPicture(const class XServer& server, const Place& place, const Picture& picture);    // as large
    ~ShownPicture();
    ShownPicture(const ShownPicture&) = delete;
    ShownPicture& operator=(const ShownPicture&) = delete;

    void show(const Picture& picture, const Region& changed);    // maps the window, too

    const uint32_t window;

private:
    const XServer& server;
    const uint32_t pixels, painter;
    bool mapped = false;
};

// A connection to the X server, and the kind of pixels that our pictures have. The server enlarges nothing:
// where the screen is denser than a picture, each of its pixels is shown as a square of several.
class XServer {
public:
    static std::unique_ptr<XServer> reach(double magnification);    // none where no such pixels are taken
    ~XServer();

    static double magnificationOfScreen();    // as the desktop has set it; a question of its own

    CPoint inFrame(int16_t x, int16_t y) const { return {x / magnification, y / magnification}; }
    int copies(const Picture& picture) const    // of each of its pixels, in width as in height
    {
        return static_cast<int>(std::lround(magnification / picture.density));
    }

    xcb_connection_t* const connection;
    const xcb_screen_t* const screen;
    uint32_t visual = 0, colours = 0;
    uint8_t depth = 0;
    const double magnification;

private:
    XServer(xcb_connection_t* connection, const xcb_screen_t* screen, double magnification)
        : connection(connection), screen(screen), magnification(magnification)
    {
    }
    bool findVisual();
};

// The frame's window inside the host's, and the thread that serves it. Nobody else talks to the server while
// the window is open, but for the question where the pointer is.
class Window : private CoreTthh {
public:
    // None when the server refuses, and then the frame is off-screen.
    static std::unique_ptr<Window> inside(void* parentWindow, CFrame& frame);
    ~Window() override;

    bool askPointer(CPoint& where, long& buttons) const;    // false when it is on another screen

    // One round: waits up to a sixtieth of a second for events, takes them under the UI lock, and paints.
    void serve(const std::function<void(const CInput&)>& receiver);
    bool isEnding() const;

    // For an open menu.
    const XServer& getServer() const { return *server; }
    CRect screen() const;         // in pixels of the frame
    bool isSeen() const;          // false when the host has hidden it, or closed its own
    void holdInput(bool hold);    // mouse and keys come here from everywhere

private:
    using Clock = std::chrono::steady_clock;

    Window(std::unique_ptr<XServer> server, void* parentWindow, CFrame& frame);
    void Execute() override;

    void waitForEvents() const;
    AEffGUIEditor::UiLock enterUi() const;
    void takeEvents(const std::function<void(const CInput&)>& receiver);
    void switchKeyboard();
    void switchFocus();
    uint32_t focusOwner() const;
    void takeFocus();
    void giveFocusBack();

    CFrame& frame;
    const std::unique_ptr<XServer> server;
    ShownPicture content;
    std::unique_ptr<class Keyboard> keyboard;    // from the first capture or menu on
    Clock::time_point nextIdle, nextPaint;

    bool menuIsUp = false, holdsKeyboard = false;
    std::bitset<256> heldKeys;    // by code: those that were pressed since we have the keyboard
    bool focused = false;
    uint32_t focusBefore = 0;
};
