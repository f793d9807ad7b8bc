#include "CoreAdmg.h"

#include "CoreButl.h"
#include "CoreFsys.h"
#include "CoreHutl.h"
#include "CoreLog_.h"
#include "Files.h"
#include "NoValue.h"

#include <algorithm>

namespace {

// Returns the text between the brackets of a name. If the bracket isn't closed, returns all that follows it.
CoreAnsx groupOf(const CoreAnsx& name)
{
    const int open = name.AnsiPos("[");
    return open > 0 ? CoreButl::sbstr(name, open + 1, name.AnsiPos("]") - open - 1) : CoreAnsx();
}

}

CoreAdmg::CoreAdmg(CoreSptr<CorePool> pool, const CoreAnsx& folder, const CoreAnsx& name,
                   CoreSptr<CoreSkmd::CoreSkmo> model, const CoreAnsx& skinName)
    : pool(std::move(pool)), folder(folder), model(std::move(model)), skinName(skinName)
{
    init_(name);
}

// The list of picture sets

void CoreAdmg::init_(const CoreAnsx& name)
{
    CoreArry<CoreAnsx> files;
    int count = 0;
    CoreHutl::readr(folder, CoreButl::getfn(name, true) + "*", files, count, "0");
    for (const CoreAnsx& file : files)
        try {
            readm(folder + file);
        } catch (const CoreAnsx& error) {
            CoreLog_::logfl(file + ": " + error, 1);
        }
}

void CoreAdmg::readm(const CoreAnsx& path)
{
    CoreXml_ document;
    CoreNode* root = document.getff(path);
    const CoreNode* setup = root ? root->getcd("SETUP") : nullptr;
    if (!setup)
        return;
    for (const CoreNode& item : setup->getcn())
        if (const CoreAnsx name = item.getls("FILENAME"); name != "") {
            const auto place = std::ranges::upper_bound(items, name, {}, &CoreItlc::name);
            items.insert(place, {name, CoreNode::gtnls(&item, "ORIGINALFILENAME", "0")});
        }
}

CoreAnsx CoreAdmg::getit(int index) const
{
    return index >= 0 && index < std::ssize(items) ? items[index].name : CoreAnsx();
}

// Lists each group's picture sets in a submenu, and picture sets without a group at the top level.
void CoreAdmg::pushm(CoreDsmn& menu) const
{
    std::vector<CoreAnsx> groups;
    for (const CoreItlc& item : items)
        if (const CoreAnsx group = groupOf(item.name); !std::ranges::count(groups, group))
            groups.push_back(group);

    menu.clear();
    for (const CoreAnsx& group : groups) {
        CoreNode* submenu = group != "" ? menu.adden(group) : nullptr;
        for (const CoreItlc& item : items)
            if (groupOf(item.name) == group)
                menu.adden(item.name, submenu);
    }
}

// Choosing a picture set

// Returns the set that `choice` names, or null. Menus cut long names, so `choice` may be a cut name.
const CoreAdmg::CoreItlc* CoreAdmg::find(const CoreAnsx& choice) const
{
    auto item = std::ranges::find(items, choice, &CoreItlc::name);
    if (item == items.end())
        item =
            std::ranges::find_if(items, [&](const CoreItlc& each) { return menuText(each.name) == choice; });
    return item != items.end() ? &*item : nullptr;
}

CoreAnsx CoreAdmg::setmr(const CoreAnsx& choice, bool restore)
{
    if (restore) {
        if (hasValue(choice) && choice == applied)
            return {};
        applied = choice;
    }
    const CoreItlc* item = find(choice);
    if (!item)
        return "0";
    if (const auto source = pathBelow(folder, item->source),
        pictures = pathBelow(folder, item->source + "/" + skinName);
        source && pictures) {
        if (isArchive(skinName))
            showArchive(*source, *pictures, choice);
        else
            showFolder(*pictures + "/", choice);
    }
    return item->source;
}

void CoreAdmg::showArchive(const CoreAnsx& source, const CoreAnsx& path, const CoreAnsx& choice)
{
    CoreSptr<CoreFsys> outer;    // the skin's archive may be an item of another archive
    if (isArchive(source)) {
        outer = std::make_shared<CoreFsys>(pool);
        if (!outer->loada(source))
            outer.reset();
    }
    CoreFsys files(pool);
    if (!files.loada(outer && outer->getit(skinName) >= 0 ? skinName : path, outer))
        return;
    std::vector<CoreAnsx> names;
    files.getsu(names);
    for (const CoreAnsx& name : names)
        if (CoreButl::getfx(name) == ".PNG")
            if (const auto picture = files.getct(files.getit(name)); picture && picture->data())
                model->adddb(name, CoreSkmd::addOnPicture, true, static_cast<int>(picture->size()),
                             picture->data(), choice);
}

void CoreAdmg::showFolder(const CoreAnsx& path, const CoreAnsx& choice)
{
    CoreArry<CoreAnsx> names;
    int count = 0;
    CoreHutl::readr(path, "*.PNG", names, count, "0");
    for (const CoreAnsx& name : names)
        if (const auto picture = readFile(path + name))
            model->adddb(name, CoreSkmd::addOnPicture, true, static_cast<int>(picture->size()),
                         picture->data(), choice);
}
