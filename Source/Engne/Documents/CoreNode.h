#pragma once

#include "CoreAnsx.h"

#include <list>
#include <optional>
#include <vector>

// The tree that every document is made of: an element has a name and holds either a value or elements.
// It owns its elements, and an element keeps its address as long as it stays with its parent.
//
// Names match trimmed and regardless of letter case. Of several elements of one name, reading takes the last.
// "No value" is the text "0" or nothing: such an element counts as absent. Write a zero that means something
// as "0.0".
class CoreNode {
public:
    using Children = std::list<CoreNode>;
    using Path = std::vector<CoreAnsx>;    // the names from a node's children down

    explicit CoreNode(CoreAnsx name, CoreAnsx value = {}) : name(std::move(name)), value(std::move(value)) {}

    const CoreAnsx& gettx() const { return name; }
    std::string key() const;                           // the same for all names that match
    const CoreAnsx& getvl() const { return value; }    // as it stands, with its blanks
    void setvl(CoreAnsx newValue);                     // replaces all that the element holds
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
    static long gtnll(const CoreNode* node, const CoreAnsx& name, long otherwise);
    static bool gtnlb(const CoreNode* node, const CoreAnsx& name, bool otherwise);
    template <class T>
    static T gtnl_(const CoreNode* node, const CoreAnsx& name, T otherwise);
    template <class T>
    static void stlf_(CoreNode& parent, const CoreAnsx& name,
                      const T& value)    // appends an element with that value
    {
        parent.addcd(CoreNode(name, value));
    }

    // Elements further down
    CoreNode* find(const Path& path);    // or null
    CoreNode& make(const Path& path);    // with the levels that are missing
    void pdlte(const Path& path);        // removes every element there
    // Adds the node to the path's parent, in place of those that are there when it replaces.
    void prplc(const Path& path, CoreNode node, bool replace);

    // Merges by name to any depth: the source's values win, what only the target has stays. Empty elements
    // change nothing.
    static void merge(const CoreNode& source, CoreNode& target);
    static void templ(const CoreNode& source, CoreNode& target) { merge(source, target); }

private:
    CoreAnsx name;
    CoreAnsx value;
    Children children;
};

bool sameName(const CoreAnsx& a, const CoreAnsx& b);    // trimmed, regardless of letter case
CoreAnsx presentNumber(const CoreAnsx& number);         // "0.0" for "0", which would be no value

template <class T>
T CoreNode::gtnl_(const CoreNode* node, const CoreAnsx& name, T otherwise)
{
    if constexpr (std::is_same_v<T, bool>)
        return gtnlb(node, name, otherwise);
    else if constexpr (std::is_same_v<T, short>)
        return static_cast<short>(gtnli(node, name, otherwise));    // the low 16 bits
    else if constexpr (std::is_same_v<T, int>)
        return gtnli(node, name, otherwise);
    else if constexpr (std::is_same_v<T, long>)
        return gtnll(node, name, otherwise);
    else if constexpr (std::is_same_v<T, double>)
        return gtnld(node, name, otherwise);
    else
        return gtnls(node, name, otherwise);
}
