#include "MenuSession.h"

#include "CFrame.h"
#include "Glyphs.h"
#include "Painter.h"
#include "Window.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int rowHeight = 18, border = 4;
constexpr int tickWidth = 18, arrowWidth = 16;    // left and right of the text
}

CRect MenuSession::Panel::entryArea(int entry) const
{
    double left = area.left + border + entry / rows * columnWidth,
           top = area.top + border + entry % rows * rowHeight;
    return {left, top, left + columnWidth, top + rowHeight};
}

int MenuSession::Panel::entryAt(const CPoint& where) const
{
    int column = int(std::floor((where.x - area.left - border) / columnWidth));
    int row = int(std::floor((where.y - area.top - border) / rowHeight));
    int entry = column * rows + row;
    if (column < 0 || row < 0 || row >= rows || entry >= menu->getNbEntries() || menu->isSeparator(entry))
        return -1;
    return entry;
}

MenuSession::MenuSession(CFrame& frame, COptionMenu& menu)
    : frame(frame), bounds(frame.window ? frame.window->screen() : frame.getViewSize())
{
    pointer = frame.getCurrentMouseLocation();
    CRect place = menu.getViewSize();
    open(menu, {place.left, place.top, place.left, place.top});
    frame.menu = this;
}

MenuSession::~MenuSession()
{
    closeFrom(0);
    frame.menu = nullptr;
}

void MenuSession::run()
{
    auto receive = [this](const CInput& input) { handle(input); };
    if (Window* window = frame.window.get()) {
        window->holdPointer(true);
        while (!done && !frame.getEditor()->othersWait() && !window->isEnding())
            window->serve(receive);
        window->holdPointer(false);
        return;
    }
    CInput input;
    while (!done && frame.menuInput && frame.menuInput(input)) {
        frame.pointer = input.where;
        frame.pointerButtons = input.buttons;
        handle(input);
    }
}

// Panels

// At the right of the area, or at its left where there is no room; never beyond the screen's edge.
void MenuSession::open(COptionMenu& menu, const CRect& beside)
{
    int count = menu.getNbEntries();
    if (count == 0)
        return;
    size_t longest = 0;
    for (int entry = 0; entry < count; ++entry)
        longest = std::max(longest, menu.getEntry(entry).size());

    Panel panel;
    panel.menu = &menu;
    panel.columnWidth = tickWidth + int(longest) * Glyphs::width + arrowWidth;
    int mostRows = std::max(1, int(bounds.getHeight() - 2 * border) / rowHeight);
    int mostColumns = std::max(1, int(bounds.getWidth() - 2 * border) / panel.columnWidth);
    int wantedRows = menu.getNbItemsPerColumn() > 0 ? menu.getNbItemsPerColumn() : count;
    int neededRows = (count + mostColumns - 1) / mostColumns;
    panel.rows = std::min({std::max(wantedRows, neededRows), mostRows, count});

    int columns = (count + panel.rows - 1) / panel.rows;
    double width = columns * panel.columnWidth + 2 * border, height = panel.rows * rowHeight + 2 * border;
    double left = beside.right + width <= bounds.right || beside.left - width < bounds.left
                      ? beside.right
                      : beside.left - width;
    left = std::max(std::min(left, bounds.right - width), bounds.left);
    double top = std::max(std::min(beside.top, bounds.bottom - height), bounds.top);
    panel.area = {left, top, left + width, top + height};

    if (Window* window = frame.window.get()) {
        const ShownPicture::Place place{int(left - bounds.left), int(top - bounds.top)};
        panel.window = std::make_unique<ShownPicture>(window->getServer(), place, int(width), int(height));
    }
    panels.push_back(std::move(panel));
    paint(panels.back());
}

void MenuSession::closeFrom(size_t level)
{
    for (; panels.size() > level; panels.pop_back())
        if (!panels.back().window)
            frame.invalidRect(panels.back().area);
}

// A menu that is wider than the screen moves by a column for each notch of the wheel.
void MenuSession::slide(size_t level, float distance)
{
    Panel& panel = panels[level];
    double width = panel.area.getWidth();
    if (width <= bounds.getWidth())
        return;
    closeFrom(level + 1);
    double left =
        std::clamp(panel.area.left + distance * panel.columnWidth, bounds.right - width, bounds.left);
    panel.area = {left, panel.area.top, left + width, panel.area.bottom};
    if (panel.window)
        panel.window->moveTo(int(left - bounds.left), int(panel.area.top - bounds.top));
    else
        frame.invalidRect(bounds);
}

void MenuSession::mark(size_t level, int entry)
{
    if (panels[level].marked == entry)
        return;
    closeFrom(level + 1);
    panels[level].marked = entry;
    paint(panels[level]);
    if (COptionMenu* subMenu = panels[level].menu->getSubMenu(entry)) {
        CRect from = panels[level].entryArea(entry);
        open(*subMenu, {from.left, from.top - border, from.right, from.bottom});
    }
}

void MenuSession::paint(Panel& panel)
{
    auto picture = std::make_shared<Picture>(int(panel.area.getWidth()), int(panel.area.getHeight()));
    CDrawContext context(*picture);
    Painter painter(context.cairo());
    CRect whole{0, 0, panel.area.getWidth(), panel.area.getHeight()};
    painter.box(whole, Colours::edge);
    painter.box({1, 1, whole.right - 1, whole.bottom - 1}, Colours::panelBottom);

    const COptionMenu& menu = *panel.menu;
    for (int entry = 0; entry < menu.getNbEntries(); ++entry) {
        CRect row = panel.entryArea(entry);
        double left = row.left - panel.area.left, top = row.top - panel.area.top,
               right = left + row.getWidth();
        double textTop = top + (rowHeight - Glyphs::height) / 2;
        if (menu.isSeparator(entry)) {
            painter.box({left + 4, top + rowHeight / 2, right - 4, top + rowHeight / 2 + 1},
                        Colours::capBottom);
            continue;
        }
        if (entry == panel.marked)
            painter.box({left, top, right, top + rowHeight}, Colours::capTop);

        const std::string& text = menu.getEntry(entry);
        painter.cells(left + tickWidth, textTop, text,
                      entry == panel.marked ? Colours::white : Colours::label);
        if (menu.getSubMenu(entry))
            painter.cells(right - 11, textTop, std::string(1, Glyphs::arrowRight), Colours::mark);
        if (menu.hasTick(entry))
            painter.cells(left + 6, textTop, std::string(1, Glyphs::tick), Colours::amber);
    }

    if (panel.window) {
        panel.window->show(*picture, Region(whole));
        return;
    }
    panel.content = std::make_unique<CBitmap>();
    panel.content->setPlatformBitmap(std::move(picture));
    frame.invalidRect(panel.area);
}

void MenuSession::draw(CDrawContext* context) const
{
    for (const Panel& panel : panels)
        if (panel.content)
            panel.content->draw(context, panel.area);
}

// The hand

size_t MenuSession::levelAt(const CPoint& where) const
{
    for (size_t level = panels.size(); level-- > 0;)    // the last lies on top
        if (panels[level].area.contains(where))
            return level;
    return panels.size();
}

void MenuSession::handle(const CInput& input)
{
    moved = moved || std::hypot(input.where.x - pointer.x, input.where.y - pointer.y) >= 3;
    size_t level = levelAt(input.where);
    switch (input.kind) {
    case CInput::move:
        if (moved)
            follow(input.where);
        break;
    case CInput::wheel:
        if (level < panels.size())
            slide(level, input.distance);
        break;
    case CInput::press:
        moved = true;
        done = level == panels.size();
        break;
    case CInput::release:
        if (!moved || level == panels.size())
            break;
        int entry = panels[level].entryAt(input.where);
        mark(level, entry);
        if (entry >= 0 && !panels[level].menu->getSubMenu(entry)) {
            chosenMenu = panels[level].menu;
            chosenEntry = entry;
            done = true;
        }
        break;
    }
}

void MenuSession::follow(const CPoint& where)
{
    size_t level = levelAt(where);
    if (level < panels.size() && !headsForSubMenu(where))
        mark(level, panels[level].entryAt(where));
    pointer = where;
}

// On its way into the last sub-menu the pointer crosses other entries: it stays within the triangle between
// where it was and the panel's near edge.
bool MenuSession::headsForSubMenu(const CPoint& where) const
{
    if (panels.size() < 2 || !panels[panels.size() - 2].area.contains(where))
        return false;
    const CRect& target = panels.back().area;
    double edge = target.left > pointer.x ? target.left : target.right;
    double way = edge - pointer.x, share = way != 0 ? (where.x - pointer.x) / way : 0;
    return share > 0 && where.y >= pointer.y + (target.top - pointer.y) * share &&
           where.y <= pointer.y + (target.bottom - pointer.y) * share;
}
