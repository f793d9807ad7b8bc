#pragma once

#include "CoreNode.h"

struct XmlLayout {
    bool indent;    // each element begins on a new line
    bool spaced;    // with `indent`, a blank line follows each top element
};

// Appends an element to `text`. `level` says how many elements contain it.
void writeXml(std::string& text, const CoreNode& element, int level, XmlLayout layout);

// Returns a document's text with the elements of `root` in place of its own, without the header lines.
// Comments and the order of its elements stay as they are in `text`. New elements come last in their parent.
// Throws a CoreAnsx for malformed text.
std::string rewriteXml(std::string_view text, const CoreNode& root);
