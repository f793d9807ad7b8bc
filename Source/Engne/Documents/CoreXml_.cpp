/*
 * Holds one optional tree and edits it by path. Text goes in through getfc and out through settc,
 * and the file functions build on these two. The root itself is never written: settc writes only
 * its children. pappd and pappr create a missing root, while the other edits do nothing without
 * one.
 */
#include "CoreXml_.h"

#include "CoreButl.h"
#include "Files.h"
#include "XmlReader.h"
#include "XmlWriter.h"

#include <unordered_map>
#include <unordered_set>

CoreNode* CoreXml_::getfc(const CoreAnsx& text)
{
    if (text == "0") {
        root.reset();
        return nullptr;
    }
    std::string converted;
    // The text is parsed before emplace destroys the old tree, so an exception from the parser
    // leaves the document intact.
    return &root.emplace(readXml(latin1Xml(text, converted)));
}

CoreNode* CoreXml_::getff(const CoreAnsx& path)
{
    const auto content = readFile(path);
    // Calls the virtual getfc, so a derived class also decodes files in its own way.
    return content ? getfc(*content) : nullptr;
}

CoreAnsx CoreXml_::settc(bool indent, bool spaced) const
{
    if (!root)
        return "0";
    std::string text;
    for (const CoreNode& top : root->getcn())
        writeXml(text, top, 0, {indent, spaced});
    return text;
}

bool CoreXml_::settf(const CoreAnsx& path, bool indent, bool spaced) const
{
    return CoreButl::svatx(path, settc(indent, spaced));
}

void CoreXml_::bldrt(const CoreAnsx& name)
{
    root.emplace("ROOT").addcd(CoreNode(name));
}

void CoreXml_::pappd(const CoreNode::Path& path, CoreNode node)
{
    if (!root)
        root.emplace("ROOT");
    root->make(path).addcd(std::move(node));
}

void CoreXml_::pappr(const CoreNode::Path& path, const CoreAnsx& value, bool replace)
{
    // The new element takes its name from the path's last entry, so there has to be one.
    if (path.empty())
        return;
    if (!root)
        root.emplace("ROOT");
    root->prplc(path, CoreNode(path.back(), value), replace);
}

void CoreXml_::pdlte(const CoreNode::Path& path)
{
    if (root)
        root->pdlte(path);
}

void CoreXml_::pmove(const CoreNode::Path& from, CoreXml_& source, const CoreNode::Path& to)
{
    if (from.empty() || !source.root)
        return;
    CoreNode* parent = source.root->find(CoreNode::Path(from.begin(), from.end() - 1));
    // Detaches the node from the source before appending it here. If it isn't found, neither
    // document changes.
    if (auto moved = parent ? parent->getdc(from.back()) : std::nullopt)
        pappd(to, std::move(*moved));
}

void CoreXml_::merge(CoreXml_& other)
{
    CoreNode* target = root ? root->getcd() : nullptr;
    CoreNode* source = other.root ? other.root->getcd() : nullptr;
    if (!target || !source)
        return;
    std::unordered_set<std::string> replaced;
    for (const CoreNode& child : source->getcn())
        replaced.insert(child.key());
    // Has to come before the splice, or it would remove the newcomers too. A target with a, b, a
    // and a source with one a end as b, a.
    target->getcn().remove_if([&](const CoreNode& child) { return replaced.contains(child.key()); });
    target->getcn().splice(target->getcn().end(), source->getcn());
}

void CoreXml_::merge(CoreNode& sourceRoot, CoreNode& targetRoot, const CoreAnsx& key)
{
    const CoreAnsx sequence = "SEQUENCE";
    CoreNode* source = sourceRoot.getcd(key);
    CoreNode* target = targetRoot.getcd(key);
    if (!source || !target)
        return;
    CoreNode::Children& children = target->getcn();
    // Maps each SEQUENCE to its elements in the target. The iterators stay valid while other
    // elements are erased or spliced.
    std::unordered_multimap<double, CoreNode::Children::iterator> bySequence;
    for (auto child = children.begin(); child != children.end(); ++child)
        if (child->getcd(sequence))
            bySequence.emplace(child->getld(sequence), child);
    for (auto next = source->getcn().begin(); next != source->getcn().end();) {
        // Steps on before the child is moved, since afterwards its successor is that in the
        // target's list.
        const auto child = next++;
        if (!child->getcd(sequence))
            continue;
        const double place = child->getld(sequence);
        const auto [first, last] = bySequence.equal_range(place);
        for (auto old = first; old != last; ++old)
            children.erase(old->second);
        // These iterators point to erased elements and must not be found again.
        bySequence.erase(first, last);
        children.splice(children.end(), source->getcn(), child);
        // Registers the newcomer, so if the source has two children with SEQUENCE 1, the second
        // replaces the first.
        bySequence.emplace(place, child);
    }
}

void CoreXml_::patch(const CoreNode* source, CoreNode* target)
{
    if (source && target)
        CoreNode::merge(*source, *target);
}
