#pragma once

#include "CoreAnsx.h"

#include <list>
#include <optional>
#include <vector>

// The tree that every document is made of. An element is a node named by its tag; its value is a child
// without children of its own. A node owns its children and keeps its address as long as it has the same
// parent.
//
// Names match trimmed and regardless of letter case. Of several children of one name, reading takes the last.
// "No value" is the text "0" or nothing: such a child counts as absent. Write a zero that means something as
// "0.0".
class CoreNode {
public:
    using Children = std::list<CoreNode>;
    using Path = std::vector<CoreAnsx>;    // the names from a node's children down

    CoreNode(CoreAnsx text) : text(std::move(text)) {}
    CoreNode(const char* text) : text(text) {}
    CoreNode(int value) : text(value) {}
    CoreNode(long value) : text(value) {}
    CoreNode(double value) : text(value) {}    // "%G"
    CoreNode(bool value) : text(value ? "1" : "0") {}
    CoreNode(CoreAnsx name, CoreNode value) : text(std::move(name))
    {
        addcd(std::move(value));
    }    // an element

    const CoreAnsx& gettx() const { return text; }    // an element's name, or a value
    bool leaf_() const { return children.empty(); }
    Children& getcn() { return children; }
    const Children& getcn() const { return children; }

    CoreNode& addcd(CoreNode child);    // at the end
    CoreNode* getcd();                  // the first child, or null
    CoreNode* getcd(const CoreAnsx& name);
    const CoreNode* getcd(const CoreAnsx& name) const;
    int getcc(const CoreAnsx& name) const;                  // how many there are
    std::optional<CoreNode> getdc(const CoreAnsx& name);    // takes the first one out
    bool mvecd(CoreNode& source, const CoreAnsx& name);     // moves the source's first one to this node's end
    void delcn(const CoreAnsx& name);                       // removes all of them

    // Values of children
    bool exslc(const CoreAnsx& name) const;                   // is there a value?
    CoreAnsx getls(const CoreAnsx& name) const;               // trimmed; empty for no value
    CoreAnsx getls(const CoreAnsx& name, int index) const;    // the same of the index-th child of that name
    double getld(const CoreAnsx& name) const;    // with "." or "," as decimal sign; 0 for no value
    int getli(const CoreAnsx& name) const;       // its leading digits
    bool getlb(const CoreAnsx& name) const { return getli(name) != 0; }

    // The same with a default for no value; the node may be null. The int is the number, truncated and
    // saturating.
    static CoreAnsx gtnls(const CoreNode* node, const CoreAnsx& name, const CoreAnsx& otherwise);
    static double gtnld(const CoreNode* node, const CoreAnsx& name, double otherwise);
    static int gtnli(const CoreNode* node, const CoreAnsx& name, int otherwise);
    static bool gtnlb(const CoreNode* node, const CoreAnsx& name, bool otherwise);
    template <class T>
    static T gtnl_(const CoreNode* node, const CoreAnsx& name, T otherwise);
    template <class T>
    static void stlf_(CoreNode& parent, const CoreAnsx& name,
                      const T& value)    // appends an element with that value
    {
        parent.addcd(CoreNode(name, CoreNode(value)));
    }

    // Elements further down
    CoreNode* find(const Path& path);    // or null
    CoreNode& make(const Path& path);    // with the levels that are missing
    void pdlte(const Path& path);        // removes every element there
    void prplc(const Path& path, CoreNode node,
               bool replace);    // adds the node to the path's parent; may first remove the old

    // Merges by name: the template's values win, what only the target has stays.
    static void templ(const CoreNode& source, CoreNode& target);

private:
    CoreAnsx text;
    Children children;
};

bool sameName(const CoreAnsx& a, const CoreAnsx& b);    // trimmed, regardless of letter case

template <class T>
T CoreNode::gtnl_(const CoreNode* node, const CoreAnsx& name, T otherwise)
{
    if constexpr (std::is_same_v<T, bool>)
        return gtnlb(node, name, otherwise);
    else if constexpr (std::is_same_v<T, short>)
        return static_cast<short>(gtnli(node, name, otherwise));    // the low 16 bits
    else if constexpr (std::is_same_v<T, int>)
        return gtnli(node, name, otherwise);
    else if constexpr (std::is_same_v<T, double>)
        return gtnld(node, name, otherwise);
    else
        return gtnls(node, name, otherwise);
}
