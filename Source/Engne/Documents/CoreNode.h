#pragma once

#include "CoreAnsx.h"

#include <list>
#include <optional>
#include <vector>

// An element of a document's tree. It has a name, and a value or child elements. Pointers to an element stay
// valid as long as it stays with its parent.
//
// Names are compared trimmed and regardless of letter case. If several elements have the same name, the last
// one is read. The values "0" and "" mean "no value". To store the number zero, write "0.0", or " 0 " with
// blanks.
class CoreNode {
public:
    using Children = std::list<CoreNode>;
    using Path = std::vector<CoreAnsx>;    // names of the elements that lead from a node to one below it

    explicit CoreNode(CoreAnsx name, CoreAnsx value = {}) : name(std::move(name)), value(std::move(value)) {}

    const CoreAnsx& gettx() const { return name; }
    std::string key() const;    // returns the name for comparisons: trimmed, in upper case
    const CoreAnsx& getvl() const { return value; }    // returns the value untrimmed
    void setvl(CoreAnsx newValue);                     // sets the value and removes all children
    bool leaf_() const { return children.empty(); }
    Children& getcn() { return children; }
    const Children& getcn() const { return children; }

    CoreNode& addcd(CoreNode child);          // appends a child
    CoreNode* getcd();                        // returns the first child, or null
    CoreNode* getcd(const CoreAnsx& name);    // returns the last child with that name, or null
    const CoreNode* getcd(const CoreAnsx& name) const;
    int getcc(const CoreAnsx& name) const;    // returns how many children have that name
    // Removes the first child with that name, and returns it.
    std::optional<CoreNode> getdc(const CoreAnsx& name);
    bool mvecd(CoreNode& source, const CoreAnsx& name);    // moves the source's first child of that name here
    void delcn(const CoreAnsx& name);                      // removes all children with that name

    // Values of children
    bool exslc(const CoreAnsx& name) const;        // returns whether the child has a value or children
    CoreAnsx getls(const CoreAnsx& name) const;    // returns the value trimmed; empty for no value
    // Returns the value of child number `index`, counted from 0, among the children with that name.
    CoreAnsx getls(const CoreAnsx& name, int index) const;
    double getld(const CoreAnsx& name) const;    // reads "." or "," as decimal sign; 0 for no value
    int getli(const CoreAnsx& name) const;       // reads the leading whole number
    bool getlb(const CoreAnsx& name) const { return getli(name) != 0; }

    // Return the value of a child, or `otherwise` if the node is null or has no such value. gtnli and gtnll
    // round toward zero. Unlike getli, they read an exponent, as in "1e3".
    static CoreAnsx gtnls(const CoreNode* node, const CoreAnsx& name, const CoreAnsx& otherwise);
    static double gtnld(const CoreNode* node, const CoreAnsx& name, double otherwise);
    static int gtnli(const CoreNode* node, const CoreAnsx& name, int otherwise);
    static long gtnll(const CoreNode* node, const CoreAnsx& name, long otherwise);
    static bool gtnlb(const CoreNode* node, const CoreAnsx& name, bool otherwise);
    template <class T>
    static T gtnl_(const CoreNode* node, const CoreAnsx& name, T otherwise);
    // Appends an element with that value.
    template <class T>
    static void stlf_(CoreNode& parent, const CoreAnsx& name, const T& value)
    {
        parent.addcd(CoreNode(name, value));
    }

    // Access to elements by their path from this node
    CoreNode* find(const Path& path);    // returns null if there is no such element
    CoreNode& make(const Path& path);    // returns the element, and adds missing levels
    void pdlte(const Path& path);        // removes all elements at a path
    // Appends a node at its path, which ends with the node's name. With `replace`, first removes the elements
    // at that path.
    void prplc(const Path& path, CoreNode node, bool replace);

    // Merges the source into the target, by name and on all levels. A value of the source that isn't empty
    // replaces the target's value and children. Everything else in the target stays.
    static void merge(const CoreNode& source, CoreNode& target);
    static void templ(const CoreNode& source, CoreNode& target) { merge(source, target); }

private:
    CoreAnsx name;
    CoreAnsx value;
    Children children;
};

bool sameName(const CoreAnsx& a, const CoreAnsx& b);
// Returns the number, or "0.0" for "0", because "0" would mean "no value".
CoreAnsx presentNumber(const CoreAnsx& number);

template <class T>
T CoreNode::gtnl_(const CoreNode* node, const CoreAnsx& name, T otherwise)
{
    if constexpr (std::is_same_v<T, bool>)
        return gtnlb(node, name, otherwise);
    else if constexpr (std::is_same_v<T, short>)
        return static_cast<short>(gtnli(node, name, otherwise));    // keeps the low 16 bits
    else if constexpr (std::is_same_v<T, int>)
        return gtnli(node, name, otherwise);
    else if constexpr (std::is_same_v<T, long>)
        return gtnll(node, name, otherwise);
    else if constexpr (std::is_same_v<T, double>)
        return gtnld(node, name, otherwise);
    else
        return gtnls(node, name, otherwise);
}
