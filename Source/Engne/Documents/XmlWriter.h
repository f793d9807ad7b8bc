#pragma once

#include "CoreNode.h"

struct XmlLayout {
    bool indent;    // each element begins on a new line
    bool spaced;    // with `indent`, a blank line follows each top element
};

// Appends an element to `text`. `level` says how many elements contain it.
void writeXml(std::string& text, const CoreNode& element, int level, XmlLayout layout);

// Returns a file's text with the elements of `root` in place of its own. Everything else stays as it is in
// `text`: the comments, the order of the elements, the encoding, the declaration and the line ends. New
// elements come last in their parent. An empty text becomes a new file with our header. Throws a CoreAnsx for
// malformed text.
std::string rewriteXml(std::string_view text, const CoreNode& root);
