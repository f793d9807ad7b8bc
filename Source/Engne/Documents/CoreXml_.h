#pragma once

#include "CoreNode.h"

// The plain XML document: a root named "ROOT" whose children are the text's top elements.
// Elements have no attributes. Text is Latin-1, and its bytes pass through unchanged; only a document that
// says it is UTF-8 is converted.
class CoreXml_ {
public:
    virtual ~CoreXml_() = default;

    // Reading replaces what the document held and answers its root. Malformed text throws a CoreAnsx and
    // changes nothing.
    virtual CoreNode* getfc(const CoreAnsx& text);    // null for the text "0"
    CoreNode* getff(const CoreAnsx& path);            // null when the file can't be read

    // The text "0" without a root. Indented, elements stand on lines of their own; spaced, blank lines part
    // the top ones.
    virtual CoreAnsx settc(bool indent = false, bool spaced = false) const;
    bool settf(const CoreAnsx& path, bool indent = false, bool spaced = false) const;    // with header lines

    CoreNode* getrt() { return root ? &*root : nullptr; }
    const CoreNode* getrt() const { return root ? &*root : nullptr; }
    void setrt(CoreNode node) { root = std::move(node); }
    void bldrt(const CoreAnsx& name);    // one empty top element
    void free_() { root.reset(); }

    // Elements by their path from the root
    // Appends to the element there, and makes the levels that are missing.
    void pappd(const CoreNode::Path& path, CoreNode node);
    void pappr(const CoreNode::Path& path, const CoreAnsx& value,
               bool replace);                  // an element with that value
    void pdlte(const CoreNode::Path& path);    // removes every element there
    void pdltr(const CoreNode::Path& path) { pdlte(path); }
    // Moves the first element at `from` of the source to the end of the element at `to`.
    void pmove(const CoreNode::Path& from, CoreXml_& source, const CoreNode::Path& to);

    // The children of the other's top element replace those of the same name below this top element.
    void merge(CoreXml_& other);
    // The source's children below the key that have a `SEQUENCE` replace the target's with the same one.
    static void merge(CoreNode& source, CoreNode& target, const CoreAnsx& key);
    static void patch(const CoreNode* source, CoreNode* target);    // CoreNode::merge, when there are both

private:
    std::optional<CoreNode> root;
};
