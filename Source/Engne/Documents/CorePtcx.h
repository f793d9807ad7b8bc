#pragma once

#include "CoreXml_.h"

// Patches for the skin's document and for program files. Each patch is an element named after the document
// that it changes: "SKIN", or a program's file name with or without its extension. The patch's children are
// merged into the document's root.
class CorePtcx {
public:
    CorePtcx() = default;
    explicit CorePtcx(const CoreAnsx& text) { init_(text); }

    void init_(const CoreAnsx& text);    // reads the patches; throws for malformed text
    CoreAnsx getct() const { return text; }

    // Applies the patch for the document `name`, if there is one.
    void patch(CoreXml_& document, const CoreAnsx& name) const;
    void patch(CoreAnsx& document, const CoreAnsx& name) const;
    // Merges a patch into a document's root, and returns the new document. If the patch has an element
    // `PATCH`, only the children of that element are merged.
    static CoreAnsx ptchr(const CoreAnsx& document, const CoreAnsx& patch);

private:
    const CoreNode* patchFor(const CoreAnsx& name) const;

    CoreAnsx text;
    std::optional<CoreNode> patches;
};
