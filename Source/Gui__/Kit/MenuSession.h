#pragma once

#include "COptionMenu.h"

#include <chrono>
#include <memory>
#include <vector>

class CFrame;
class Painter;
class ShownPicture;
struct CInput;

// A menu that is up, with the sub-menus opened from it. In a window each has a small window of its own, which
// may reach beyond the frame; off-screen they are drawn over the frame's picture.
//
// A sub-menu opens as soon as the pointer is on its entry, if there is room beside the menu that the hand
// moves along. Else it takes a click, and lies over that menu. One with more columns than the screen can show
// has arrows at its sides, and follows the wheel.
class MenuSession {
public:
    MenuSession(CFrame& frame, COptionMenu& menu);
    ~MenuSession();

    void run();    // until the user has chosen or left, or somebody else wants the UI lock
    void draw(CDrawContext* context) const;

    COptionMenu* chosenMenu = nullptr;
    int chosenEntry = -1;

private:
    using Clock = std::chrono::steady_clock;

    struct Panel {
        COptionMenu* menu = nullptr;
        CRect area, entries;    // within its border, and its arrows if it has any
        int rows = 0, columnWidth = 0;
        int columns = 0, shownColumns = 0, firstColumn = 0;
        int marked = -1;         // the entry under the pointer
        bool clicked = false;    // so it stays until the next click
        std::shared_ptr<Picture> picture;
        std::unique_ptr<ShownPicture> window;
        std::unique_ptr<CBitmap> content;    // without a window

        CRect entryArea(int entry) const;
        int entryAt(const CPoint& where) const;    // -1: none that could be chosen
        int arrowAt(const CPoint& where) const;    // -1 at its left, 1 at its right, 0: none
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
    size_t levelAt(const CPoint& where) const;    // the panels' count: none

    CFrame& frame;
    const CRect bounds;
    std::vector<Panel> panels;

    // A click that opened something chooses nothing there, and neither does the second one of a double click.
    void waitForHand(const CPoint& where);
    CPoint pointer;
    Clock::time_point opened;
    bool moved = false;

    bool done = false;
};
