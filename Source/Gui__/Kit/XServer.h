#pragma once

#include "Picture.h"
#include "Region.h"

#include <cmath>
#include <cstdlib>
#include <memory>
#include <xcb/xcb.h>

// An answer of the server's, which is ours to free.
template <class T>
struct Freed {
    void operator()(T* reply) const { std::free(reply); }
};
template <class T>
using Reply = std::unique_ptr<T, Freed<T>>;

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

// What the X server shows of a picture: a window whose background is a copy of it, so that the server
// paints by itself whatever comes to light. Places are in pixels of the frame.
class ShownPicture {
public:
    struct Place {
        double x = 0, y = 0;
        uint32_t parent = 0;    // 0: on the screen, above all windows
    };
    static constexpr uint32_t mouseEvents =    // which it hears of inside a parent
        XCB_EVENT_MASK_BUTTON_PRESS | XCB_EVENT_MASK_BUTTON_RELEASE | XCB_EVENT_MASK_POINTER_MOTION;

    ShownPicture(const XServer& server, const Place& place, const Picture& picture);    // as large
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
