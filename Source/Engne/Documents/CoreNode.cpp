#include "CoreNode.h"

#include "CoreButl.h"
#include "NoValue.h"

#include <algorithm>
#include <string_view>
#include <unordered_map>

namespace {

CoreAnsx shown(const CoreAnsx& raw)
{
    const std::string_view text = trimmed(raw);
    return text == "0" ? std::string_view() : text;
}

}

bool sameName(const CoreAnsx& a, const CoreAnsx& b)
{
    return a == b || std::ranges::equal(trimmed(a), trimmed(b),
                                        [](char x, char y) { return upperCase(x) == upperCase(y); });
}

CoreAnsx presentNumber(const CoreAnsx& number)
{
    return number == "0" ? "0.0" : number;
}

std::string CoreNode::key() const
{
    return name.Trim().UpperCase().str();
}

void CoreNode::setvl(CoreAnsx newValue)
{
    children.clear();
    value = std::move(newValue);
}

CoreNode& CoreNode::addcd(CoreNode child)
{
    return children.emplace_back(std::move(child));
}

CoreNode* CoreNode::getcd()
{
    return children.empty() ? nullptr : &children.front();
}

const CoreNode* CoreNode::getcd(const CoreAnsx& name) const
{
    for (auto child = children.rbegin(); child != children.rend(); ++child)
        if (sameName(child->gettx(), name))
            return &*child;
    return nullptr;
}

CoreNode* CoreNode::getcd(const CoreAnsx& name)
{
    return const_cast<CoreNode*>(std::as_const(*this).getcd(name));
}

int CoreNode::getcc(const CoreAnsx& name) const
{
    return static_cast<int>(
        std::ranges::count_if(children, [&](auto& child) { return sameName(child.gettx(), name); }));
}

std::optional<CoreNode> CoreNode::getdc(const CoreAnsx& name)
{
    CoreNode taken{CoreAnsx()};
    if (!taken.mvecd(*this, name))
        return {};
    return std::move(taken.children.front());
}

bool CoreNode::mvecd(CoreNode& source, const CoreAnsx& name)
{
    const auto first =
        std::ranges::find_if(source.children, [&](auto& child) { return sameName(child.gettx(), name); });
    if (first == source.children.end())
        return false;
    children.splice(children.end(), source.children, first);
    return true;
}

void CoreNode::delcn(const CoreAnsx& name)
{
    children.remove_if([&](auto& child) { return sameName(child.gettx(), name); });
}

bool CoreNode::exslc(const CoreAnsx& name) const
{
    const CoreNode* child = getcd(name);
    return child && (!child->leaf_() || hasValue(child->value));
}

CoreAnsx CoreNode::getls(const CoreAnsx& name) const
{
    const CoreNode* child = getcd(name);
    return child ? shown(child->value) : CoreAnsx();
}

CoreAnsx CoreNode::getls(const CoreAnsx& name, int index) const
{
    for (const CoreNode& child : children)
        if (sameName(child.gettx(), name) && index-- == 0)
            return shown(child.value);
    return {};
}

double CoreNode::getld(const CoreAnsx& name) const
{
    std::string number = getls(name).str();
    std::ranges::replace(number, ',', '.');
    return CoreAnsx(std::move(number)).ToDouble();
}

int CoreNode::getli(const CoreAnsx& name) const
{
    return getls(name).ToInt();
}

CoreAnsx CoreNode::gtnls(const CoreNode* node, const CoreAnsx& name, const CoreAnsx& otherwise)
{
    const CoreAnsx value = node ? node->getls(name) : CoreAnsx();
    return value == "" ? otherwise : value;
}

double CoreNode::gtnld(const CoreNode* node, const CoreAnsx& name, double otherwise)
{
    return node && node->exslc(name) ? node->getld(name) : otherwise;
}

int CoreNode::gtnli(const CoreNode* node, const CoreAnsx& name, int otherwise)
{
    return node && node->exslc(name) ? CoreButl::toint(node->getld(name)) : otherwise;
}

long CoreNode::gtnll(const CoreNode* node, const CoreAnsx& name, long otherwise)
{
    return node && node->exslc(name) ? CoreButl::tolng(node->getld(name)) : otherwise;
}

bool CoreNode::gtnlb(const CoreNode* node, const CoreAnsx& name, bool otherwise)
{
    return gtnli(node, name, otherwise) != 0;
}

CoreNode* CoreNode::find(const Path& path)
{
    CoreNode* node = this;
    for (const CoreAnsx& name : path)
        if (node)
            node = node->getcd(name);
    return node;
}

CoreNode& CoreNode::make(const Path& path)
{
    CoreNode* node = this;
    for (const CoreAnsx& name : path) {
        CoreNode* child = node->getcd(name);
        node = child ? child : &node->addcd(CoreNode(name));
    }
    return *node;
}

void CoreNode::pdlte(const Path& path)
{
    if (path.empty())
        return;
    if (CoreNode* parent = find(Path(path.begin(), path.end() - 1)))
        parent->delcn(path.back());
}

void CoreNode::prplc(const Path& path, CoreNode node, bool replace)
{
    if (path.empty())
        return;
    CoreNode& parent = make(Path(path.begin(), path.end() - 1));
    if (replace)
        parent.delcn(path.back());
    parent.addcd(std::move(node));
}

void CoreNode::merge(const CoreNode& source, CoreNode& target)
{
    if (source.value != "")
        target.setvl(source.value);
    if (source.children.empty())
        return;
    std::unordered_map<std::string, CoreNode*> byName;    // the last child of each name
    for (CoreNode& child : target.children)
        byName[child.key()] = &child;
    for (const CoreNode& child : source.children) {
        CoreNode*& same = byName[child.key()];
        if (!same)
            same = &target.addcd(CoreNode(child.name));
        merge(child, *same);
    }
}
