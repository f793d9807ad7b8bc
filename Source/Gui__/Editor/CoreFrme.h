#pragma once

#include "CFrame.h"

#include <functional>
#include <map>

class CorePpwr;

// The content of the editor's window. The frame itself handles presses on the character display, on the
// bypass light and on the areas of pop-up menus: the frame opens the menu, or sends the press to the display
// through a property of the instance. While the mouse button stays down after a press on the display, `idle`
// sends the pointer's position.
class CoreFrme : public CFrame {
public:
    // The instance may be null. If `wheelToDisplay` is true, turns of the mouse wheel that no view handles
    // are sent to the display.
    CoreFrme(const CRect& size, void* parentWindow, AEffGUIEditor* editor, CorePpwr* instance,
             bool wheelToDisplay);
    ~CoreFrme() override;

    void setmb(const CRect& grid, int cellWidth, int cellHeight);    // sets the display's area and cell size
    // Sets the area in which a press switches the bypass. `button` is the area of the bypass button: presses
    // there are left to the button.
    void setm2(const CRect& area, const CRect& button = {});

    // Opens a menu at a point, and returns whether an entry was chosen.
    using PopUp = std::function<bool(const CPoint& corner)>;
    // Arms a menu: a press on the area, its edges included, opens the menu. With `inCells`, the area is in
    // cells of the display, and a choice disarms the menu. Any thread may arm and disarm menus.
    void setmn(int menu, const CRect& area, bool inCells, PopUp popUp);
    void setmn(int menu);    // disarms a menu

    bool islbt() const;    // returns whether only the left mouse button is held
    // Ends typing on the display, as Return does, and gives the keyboard focus back to the host.
    void endTyping();

    // Must be held while several views change together. Painting waits for this lock.
    CoreSmph changingViews;

    void drawRect(CDrawContext* context, const CRect& area) override;
    CMouseEventResult onMouseDown(const CPoint& where, long buttons) override;
    bool onWheel(const CPoint& where, CMouseWheelAxis axis, float distance, long buttons) override;
    bool onWheel(const CPoint& where, float distance, long buttons) override;
    void idle() override;

private:
    struct Menu {
        CRect area;
        bool inCells = false;
        PopUp popUp;
        bool armed = false;
    };

    void mouse(const CPoint& where);         // handles a press
    CRect pixels(const Menu& menu) const;    // returns the menu's area in pixels of the frame
    bool openMenu(const CPoint& where, bool inCells);
    CPoint tellPointer(bool leftButton);    // sends the pointer's position to the display, and returns it

    CorePpwr* const instance;
    const bool wheelToDisplay;

    CRect grid;
    int cellWidth = 1, cellHeight = 1;
    CRect bypassArea, bypassButton;

    bool tracking = false;    // whether the mouse button is still down after a press on the display

    CoreSmph menusLock;    // guards `menus`; not held while a menu is open
    std::map<int, Menu> menus;
};
