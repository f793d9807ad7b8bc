#include "CoreButl.h"
#include "CoreLog_.h"
#include "CoreXml_.h"
#include "DisplayDesk.h"

namespace {

constexpr int textWidth = 8;    // columns of a label's text

void addNode(const CoreNode& node, CoreDsmn& menu, CoreNode* parent)
{
    if (node.exslc("CATEGORY"))
        parent = menu.adden(node.getls("CATEGORY"), parent);
    else if (node.exslc("NAME"))
        menu.adden(node.getls("NAME"), parent);
    for (const CoreNode& child : node.getcn())
        if (sameName(child.gettx(), "NODE"))
            addNode(child, menu, parent);
}

}

void DisplayDesk::fillMenus(bool withMaster)
{
    const auto fill = [](CoreMenu& menu, std::initializer_list<std::pair<int, const char*>> items) {
        for (const auto& [state, text] : items)
            menu.addit(state, text);
    };
    fill(menus[0], {{program, "PROG"}, {kernel, "KERN"}});
    if (withMaster)
        fill(menus[0], {{master, "MAST"}});
    fill(menus[0], {{midi, "MIDI"}, {disk, "DISK"}});
    fill(menus[1], {{memory, "MEMO"},
                    {parameters, "PRMS"},
                    {global, "GLOB"},
                    {lfo, "LFOS"},
                    {function, "FUNS"},
                    {follower, "EVFS"},
                    {envelope, "ENVS"},
                    {dynamics, "DYNS"}});
    fill(menus[2], {{about, "ABOUT"}});
    fill(menus[3], {{test, "TEST"}});
    fill(menus[4], {{parameter, "PARM"}});
    fill(menus[5], {{simpleProgram, "PROG"}, {simpleMaster, "MAST"}});
    fill(menus[6], {{otherProgram, "PROG"}});
}

void DisplayDesk::makeAddons(const DisplayParts& parts)
{
    const auto& names = skin->getsk()->addOns;
    menuGroup.reset(static_cast<int>(names.size()) + 1);
    const CoreAnsx folder = engine->getbs(Property::addonFolder);
    const CoreAnsx skinName = engine->getbs(Property::skinName);
    if (!isGiven(folder))
        return;
    addons.resize(names.size());
    for (size_t i = 0; i < names.size(); ++i)
        if (names[i].present()) {
            addons[i] = std::make_shared<CoreAdmg>(parts.pool, folder, names[i].rootName,
                                                   skin->getsk()->model, skinName);
            const int menu = static_cast<int>(i) + 1;
            menuGroup.setmn(menu);
            addons[i]->pushm(*menuGroup.getmn(menu));
        }
}

// The program menu

// To select a menu entry, write its index on each level to `ids.select`, and −1 for deeper levels.
void DisplayDesk::scanm(const BrowseIds& ids, CoreDsmn& menu, int level, CoreNode* parent)
{
    constexpr int levels = 5;
    if (chainBound || level >= levels)
        return;
    if (level == 0)
        CoreLog_::debug("CoreDsif popupmenu building", 7, 3);

    parameterView->setbi(ids.select, -1, At(level));
    const int count = parameterView->getbi(ids.count);
    for (int i = 0; i < count; ++i) {
        parameterView->setbi(ids.select, i, At(level));
        for (int deeper = level + 1; deeper < levels; ++deeper)
            parameterView->setbi(ids.select, -1, At(deeper));
        const CoreAnsx name = parameterView->getbs(ids.name);    // `leaf` describes the name read last
        if (parameterView->getbb(ids.leaf)) {
            menu.adden(name, parent);
            continue;
        }
        const CoreAnsx label = parameterView->getbs(ids.label);
        scanm(ids, menu, level + 1, menu.adden(label == name ? name : label + " (" + name + ")", parent));
    }
}

void DisplayDesk::scnmf(Property::Text source, CoreDsmn& menu)
{
    try {
        CoreXml_ document;
        CoreNode* root = document.getfc(parameterView->getbs(source));
        if (const CoreNode* setup = root ? root->getcd("SETUP") : nullptr)
            addNode(*setup, menu, nullptr);
    } catch (const CoreAnsx& error) {
        CoreLog_::loger("Program menu: " + error, 1);
    }
}

// The menu bar

void DisplayDesk::fnmnu(int page)
{
    for (CoreMenu& menu : menus)
        if (menu.iskey(page))
            curmenu = &menu;
}

void DisplayDesk::drmnu(bool mark, bool show)
{
    const int row = dimY - 1;
    buffer->clear(0, 0, row, dimX, 1);
    if (!show)
        return;
    for (int place = 0; place < CoreMenu::iCvisibleitems; ++place) {
        CoreAnsx text;
        bool plain;
        curmenu->getvl(place, text, plain);
        const int font = plain || !mark ? 1 : 0;
        const int column = place * CoreMenu::labelWidth;
        buffer->write(CoreButl::cpad_(text, textWidth, ' '), column, row, font);
        if (!plain)
            buffer->write('.', column, row, font, true);
        if (place < CoreMenu::iCvisibleitems - 1)
            buffer->write("  ", column + textWidth, row, 0, true);
    }
}
