#include "CoreDsmn.h"

#include "CoreButl.h"
#include "CoreXml_.h"

#include <charconv>
#include <cstring>
#include <mutex>

CoreAnsx menuText(const CoreAnsx& text)
{
    return CoreButl::sbstr(text, 0, sizeof PopupItem::text - 1);
}

std::optional<int> programOf(const CoreAnsx& entry)
{
    const std::string& text = entry.str();
    int program = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), program);
    const bool isProgram = error == std::errc() && std::string_view(end).starts_with(" - ");
    return isProgram ? std::optional(program) : std::nullopt;
}

namespace {

const CoreNode* find(const CoreNode& node, int program)
{
    if (node.leaf_())
        return programOf(node.gettx()) == program ? &node : nullptr;
    for (const CoreNode& entry : node.getcn())
        if (const CoreNode* found = find(entry, program))
            return found;
    return nullptr;
}

PopupItem itemOf(const CoreAnsx& text, int parent = -1)
{
    PopupItem item{.parent = parent};
    std::strncpy(item.text, menuText(text).c_str(), sizeof item.text - 1);
    return item;
}

void flatten(const CoreNode& node, int parent, std::vector<PopupItem>& items)
{
    for (const CoreNode& entry : node.getcn()) {
        items.push_back(itemOf(entry.gettx(), parent));
        flatten(entry, static_cast<int>(items.size()) - 1, items);
    }
}

}

CoreNode* CoreDsmn::adden(const CoreAnsx& text, CoreNode* parent)
{
    return &(parent ? *parent : root).addcd(CoreNode(text));
}

void CoreDsmn::takeEntries(CoreDsmn& from)
{
    std::lock_guard hold(replacing);
    root = std::move(from.root);
}

CoreAnsx CoreDsmn::gettx() const
{
    CoreXml_ document;
    CoreNode top("ROOT");
    top.addcd(root);
    document.setrt(std::move(top));
    return document.settc(true, true);
}

CoreAnsx CoreDsmn::entryOf(int program) const
{
    std::lock_guard hold(replacing);
    const CoreNode* entry = find(root, program);
    return entry ? entry->gettx() : CoreAnsx();
}

int CoreDsmn::countBelow(const CoreNode& node)
{
    int count = 0;
    for (const CoreNode& child : node.getcn())
        count += 1 + countBelow(child);
    return count;
}

void CoreDsmn::defne(int newX, int newY, int newWidth, int newHeight)
{
    x = newX;
    y = newY;
    width = newWidth;
    height = newHeight;
}

void CoreDsmn::getdf(int& outX, int& outY, int& outWidth, int& outHeight) const
{
    outX = x;
    outY = y;
    outWidth = width;
    outHeight = height;
}

bool CoreDsmn::ishre(int atX, int atY) const
{
    return atX >= x && atX <= x + width && atY >= y && atY <= y + height;
}

int CoreDsmn::pushd(const CoreAnsx& heading, const CoreAnsx& choice) const
{
    return pushd(table, heading, choice);
}

int CoreDsmn::pushd(CoreCnst::CorePmcd* into, const CoreAnsx& heading, const CoreAnsx& choice) const
{
    std::vector<PopupItem> items{itemOf(heading)};
    flatten(root, -1, items);
    items.push_back(itemOf(choice));
    const int count = static_cast<int>(items.size());
    if (into) {
        std::lock_guard hold(into->lock);
        into->items = std::move(items);
    }
    return count;
}
