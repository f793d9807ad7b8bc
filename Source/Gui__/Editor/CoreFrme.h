#pragma once

#include "CFrame.h"

#include <functional>
#include <map>

class CorePpwr;

// The content of the editor's window. Presses on the character display, on the bypass light and on the areas
// of pop-up menus are no business of a view: the frame sends them to the display, through properties of the
// effect, or opens the menu. It also tells the display where a held pointer is, in every idle.
class CoreFrme : public CFrame {
public:
    // The effect may be null. Without `wheelToDisplay` a turn of the wheel is for the views alone.
    CoreFrme(const CRect& size, void* parentWindow, AEffGUIEditor* editor, CorePpwr* effect,
             bool wheelToDisplay);
    ~CoreFrme() override;

    void setmb(const CRect& grid, int cellWidth, int cellHeight);    // where the display's cells are
    // A press in the area switches bypass. One on the bypass button doesn't: that tells of its clicks itself.
    void setm2(const CRect& area, const CRect& button = {});

    // Pops a menu up at that point, and answers whether something was chosen.
    using PopUp = std::function<bool(const CPoint& corner)>;
    // Arms a menu: a press on the area, its edges included, pops it up. The area may be in cells of the
    // display; then the menu has to be armed again after each choice. Any thread may arm and disarm.
    void setmn(int menu, const CRect& area, bool inCells, PopUp popUp);
    void setmn(int menu);    // disarms it

    bool islbt() const;    // is the left mouse button held, and no other?
    // What is typed on the display counts as if by Return, and the host gets its keys back.
    void endTyping();

    // Held while several views change together: painting waits for it.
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

    void mouse(const CPoint& where);
    CRect pixels(const Menu& menu) const;
    bool openMenu(const CPoint& where, bool inCells);
    CPoint tellPointer(bool leftButton);

    CorePpwr* const effect;
    const bool wheelToDisplay;

    CRect grid;
    int cellWidth = 1, cellHeight = 1;
    CRect bypassArea, bypassButton;

    bool tracking = false;    // a press on the display is held

    CoreSmph menusLock;    // never held while a menu is up
    std::map<int, Menu> menus;
};
