#pragma once

#include "CoreXml_.h"

// A set of patches for documents. Each patch is an element named after the document that it changes: "SKIN",
// or a program's file name with or without its extension. The patch's children are merged into the document's
// root.
class CorePtcx {
public:
    CorePtcx() = default;
    explicit CorePtcx(const CoreAnsx& text) { init_(text); }

    void init_(const CoreAnsx& text);    // reads the patches; throws for malformed text
    CoreAnsx getct() const { return text; }

    // Applies the patch for a name, if there is one.
    void patch(CoreXml_& document, const CoreAnsx& name) const;
    void patch(CoreAnsx& document, const CoreAnsx& name) const;
    // Returns the document after one patch: merges the children of the patch's `PATCH` element into it, or
    // those of the patch's root if there is no such element.
    static CoreAnsx ptchr(const CoreAnsx& document, const CoreAnsx& patch);

private:
    const CoreNode* patchFor(const CoreAnsx& name) const;

    CoreAnsx text;
    std::optional<CoreNode> patches;
};
