#include "CoreMbut.h"

CoreMbut::CoreMbut(CoreSptr<CoreFrme> frame) : frame(std::move(frame)) {}

CRect CoreMbut::area(const CPoint& place, const CBitmap& picture)
{
    return {place.x, place.y, place.x + picture.getWidth(),
            place.y + static_cast<int>(picture.getHeight()) / 2};
}

void CoreMbut::addel(long tag, const CPoint& place, CControlListener* listener, CBitmap* picture)
{
    const CRect size = area(place, *picture);
    buttons.push_back(
        {std::make_unique<CKickButton>(size, listener, tag, picture->getHeight() / 2, picture), picture});
    if (buttons.size() == 1)
        frame->addView(buttons[0].view.get());
    stacked = size == buttons[0].view->getViewSize();
}

void CoreMbut::setvl(double value)
{
    const int wanted = buttons.size() > 1 && value == 1.0;
    if (wanted == shown)
        return;
    if (stacked)
        buttons[0].view->setBackground(buttons[wanted].picture);
    else {
        frame->removeView(buttons[shown].view.get(), false);
        frame->addView(buttons[wanted].view.get());
    }
    shown = wanted;
}

void CoreMbut::readd()
{
    for (const Button& button : buttons)
        frame->bringToFront(button.view.get());
}
