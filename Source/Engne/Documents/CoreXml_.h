#pragma once

#include "CoreNode.h"

// The plain XML document: a root named "ROOT" whose children are the text's top elements. Elements have no
// attributes. Text is Latin-1; documents that say they are UTF-8 or little-endian UTF-16 are converted.
class CoreXml_ {
public:
    virtual ~CoreXml_() = default;

    // Read a document in place of the present one, and return its root. For malformed text, they throw a
    // CoreAnsx and change nothing.
    virtual CoreNode* getfc(const CoreAnsx& text);    // null for the text "0", which is no document
    CoreNode* getff(const CoreAnsx& path);            // null if the file can't be read

    // Returns the document as text; "0" without a root. With `indent`, elements stand on lines of their own.
    // With both `indent` and `spaced`, a blank line also follows each top element.
    virtual CoreAnsx settc(bool indent = false, bool spaced = false) const;
    // Writes the document to a file, after the XML header lines. Returns whether that succeeded.
    bool settf(const CoreAnsx& path, bool indent = false, bool spaced = false) const;

    CoreNode* getrt() { return root ? &*root : nullptr; }
    const CoreNode* getrt() const { return root ? &*root : nullptr; }
    void setrt(CoreNode node) { root = std::move(node); }
    void bldrt(const CoreAnsx& name);    // makes a root with one empty top element
    void free_() { root.reset(); }

    // Elements by their path from the root. pappd appends a node to the element at a path, and adds missing
    // levels.
    void pappd(const CoreNode::Path& path, CoreNode node);
    // Appends an element with that value at a path. With `replace`, removes the elements there first.
    void pappr(const CoreNode::Path& path, const CoreAnsx& value, bool replace);
    void pdlte(const CoreNode::Path& path);    // removes all elements at a path
    void pdltr(const CoreNode::Path& path) { pdlte(path); }
    // Moves the first element at `from` of the source to the end of the element at `to`.
    void pmove(const CoreNode::Path& from, CoreXml_& source, const CoreNode::Path& to);

    // Moves the children of the other document's top element below the top element of this one, where they
    // replace children with the same name.
    void merge(CoreXml_& other);
    // Moves children that have a `SEQUENCE` from the source's element `key` to the target's, where they
    // replace children with an equal `SEQUENCE`.
    static void merge(CoreNode& source, CoreNode& target, const CoreAnsx& key);
    static void patch(const CoreNode* source, CoreNode* target);    // merges, unless source or target is null

private:
    std::optional<CoreNode> root;
};
