#pragma once

#include "COptionMenu.h"

#include <chrono>
#include <memory>
#include <vector>

class CFrame;
class Painter;
class ShownPicture;
struct CInput;

// An open menu with its open sub-menus. Each menu has a window of its own, which may reach beyond the frame.
// If the frame is off-screen, the menus are drawn over the frame's picture instead.
//
// A sub-menu opens as soon as the pointer is on its entry, if there is room beside the entry's menu.
// Otherwise a click opens the sub-menu, which then covers the entry's menu. A menu with more columns than the
// screen can show has arrows at its sides, and scrolls with the wheel.
class MenuSession {
public:
    MenuSession(CFrame& frame, COptionMenu& menu);
    ~MenuSession();

    // Returns when the user has chosen an entry or dismissed the menu, another thread wants the UI lock, or
    // the host hides the window.
    void run();
    void draw(CDrawContext* context) const;    // draws the menus that have no window

    COptionMenu* chosenMenu = nullptr;    // null if the menu was dismissed
    int chosenEntry = -1;                 // index of the chosen entry in chosenMenu

private:
    using Clock = std::chrono::steady_clock;

    // An open menu on the screen.
    struct Panel {
        COptionMenu* menu = nullptr;
        CRect area, entries;    // the whole panel, and the part without border and arrows
        int rows = 0, columnWidth = 0;
        int columns = 0, shownColumns = 0, firstColumn = 0;
        int marked = -1;    // highlighted entry, or −1
        // Whether this sub-menu covers its parent menu. If so, a click has opened it, and mouse moves don't
        // close it.
        bool clicked = false;
        std::shared_ptr<Picture> picture;
        std::unique_ptr<ShownPicture> window;
        std::unique_ptr<CBitmap> content;    // draws the picture if there is no window

        CRect entryArea(int entry) const;
        int entryAt(const CPoint& where) const;    // returns −1 if there is no entry to choose
        int arrowAt(const CPoint& where) const;    // returns −1 for the left arrow, 1 for the right, or 0
    };

    Panel layOut(COptionMenu& menu, const CRect& beside) const;
    void open(Panel panel);
    void closeFrom(size_t level);
    void slide(size_t level, int columns, const CPoint& where);
    void mark(size_t level, int entry, bool clicked = false);
    void paint(Panel& panel);
    void paintEntry(const Panel& panel, Painter& painter, int entry) const;
    void show(const Panel& panel, const CRect& part) const;
    void handle(const CInput& input);
    void click(size_t level, const CPoint& where);
    void follow(const CPoint& where);
    bool headsForSubMenu(const CPoint& where) const;
    // Returns the index of the topmost panel at a point, or panels.size() if no panel is at that point.
    size_t levelAt(const CPoint& where) const;

    CFrame& frame;
    const CRect bounds;           // area for panels: the monitor, or the frame if it is off-screen
    std::vector<Panel> panels;    // the menu, then the open sub-menus

    // Called when a click has opened a menu. This click doesn't choose an entry, and neither does the second
    // click of a double click.
    void ignoreOpeningClick(const CPoint& where);
    CPoint pointer;
    Clock::time_point opened;
    // True after a mouse move, or when it is too late for a double click. Until then, clicks are ignored.
    bool moved = false;

    bool done = false;
};
