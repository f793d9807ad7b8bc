#pragma once

#include "CoreXml_.h"

// A set of patches: a document with an element for each, named by what it changes ("SKIN", or a program's
// file name with or without its extension). Its children are merged into the target's root.
class CorePtcx {
public:
    CorePtcx() = default;
    explicit CorePtcx(const CoreAnsx& text) { init_(text); }

    void init_(const CoreAnsx& text);    // throws for malformed text
    CoreAnsx getct() const { return text; }

    void patch(CoreXml_& document, const CoreAnsx& name) const;
    void patch(CoreAnsx& document, const CoreAnsx& name) const;    // the same on a document's text
    // The document with the one patch of a `PATCH` element.
    static CoreAnsx ptchr(const CoreAnsx& document, const CoreAnsx& patch);

private:
    const CoreNode* patchFor(const CoreAnsx& name) const;

    CoreAnsx text;
    std::optional<CoreNode> patches;
};
