#pragma once

#include "CoreNode.h"

// The plain XML document: a root named "ROOT" whose children are the text's top elements. Elements have no
// attributes. Text is Latin-1; documents that say they are UTF-8 or little-endian UTF-16 are converted.
class CoreXml_ {
public:
    virtual ~CoreXml_() = default;

    // getfc and getff read a document in place of the present one, and return its root. For malformed text,
    // they throw a CoreAnsx and change nothing.
    virtual CoreNode* getfc(const CoreAnsx& text);    // returns null for the text "0", which is no document
    CoreNode* getff(const CoreAnsx& path);            // returns null if the file can't be read

    // Returns the document as text; "0" without a root. With `indent`, each element begins on a new line.
    // With both `indent` and `spaced`, a blank line also follows each top element.
    virtual CoreAnsx settc(bool indent = false, bool spaced = false) const;
    // Writes the XML header lines and the document to a file. Returns whether that succeeded.
    bool settf(const CoreAnsx& path, bool indent = false, bool spaced = false) const;

    CoreNode* getrt() { return root ? &*root : nullptr; }
    const CoreNode* getrt() const { return root ? &*root : nullptr; }
    void setrt(CoreNode node) { root = std::move(node); }
    void bldrt(const CoreAnsx& name);    // makes a root with one empty top element
    void free_() { root.reset(); }

    // Access to elements by their path from the root. pappd appends a node to the element at a path, and adds
    // missing levels.
    void pappd(const CoreNode::Path& path, CoreNode node);
    // Appends an element with that value at a path. With `replace`, removes the elements there first.
    void pappr(const CoreNode::Path& path, const CoreAnsx& value, bool replace);
    void pdlte(const CoreNode::Path& path);    // removes all elements at a path
    void pdltr(const CoreNode::Path& path) { pdlte(path); }
    // Moves the source's first element at `from` into this document's element at `to`, as its last child.
    void pmove(const CoreNode::Path& from, CoreXml_& source, const CoreNode::Path& to);

    // Moves the children of the other document's top element into the top element of this one. There, they
    // replace children with the same name.
    void merge(CoreXml_& other);
    // Moves children of the source's element `key` into the target's element `key`: those that have an
    // element `SEQUENCE`. They replace children with an equal `SEQUENCE`.
    static void merge(CoreNode& source, CoreNode& target, const CoreAnsx& key);
    static void patch(const CoreNode* source, CoreNode* target);    // CoreNode::merge, unless a node is null

private:
    std::optional<CoreNode> root;
};
