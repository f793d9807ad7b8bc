#pragma once

#include "COptionMenu.h"

#include <memory>
#include <vector>

class CFrame;
class ShownPicture;
struct CInput;

// A menu that is up, with the sub-menus opened from it. In a window each has a small window of its own, which
// may reach beyond the frame; off-screen they are drawn over the frame's picture.
class MenuSession {
public:
    MenuSession(CFrame& frame, COptionMenu& menu);
    ~MenuSession();

    void run();    // until the user has chosen or left, or somebody else wants the UI lock
    void draw(CDrawContext* context) const;

    COptionMenu* chosenMenu = nullptr;
    int chosenEntry = -1;

private:
    struct Panel {
        COptionMenu* menu = nullptr;
        CRect area;
        int rows = 0, columnWidth = 0;
        int marked = -1;    // the entry under the pointer
        std::unique_ptr<ShownPicture> window;
        std::unique_ptr<CBitmap> content;    // without a window

        CRect entryArea(int entry) const;
        int entryAt(const CPoint& where) const;    // -1: none that could be chosen
    };

    void open(COptionMenu& menu, const CRect& beside);
    void closeFrom(size_t level);
    void slide(size_t level, float distance);
    void mark(size_t level, int entry);
    void paint(Panel& panel);
    void handle(const CInput& input);
    void follow(const CPoint& where);
    bool headsForSubMenu(const CPoint& where) const;
    size_t levelAt(const CPoint& where) const;    // the panels' count: none

    CFrame& frame;
    const CRect bounds;
    std::vector<Panel> panels;
    CPoint pointer;
    bool moved = false;    // else the release belongs to the click that opened the menu
    bool done = false;
};
