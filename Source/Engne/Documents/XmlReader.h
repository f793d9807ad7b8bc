#pragma once

#include "CoreNode.h"

struct XmlEscape {
    char character;
    std::string_view escape;
    bool written;    // whether documents are also written with this escape
};
inline constexpr XmlEscape xmlEscapes[] = {{'&', "&amp;", true},
                                           {'<', "&lt;", true},
                                           {'>', "&gt;", true},
                                           {'"', "&quot;", false},
                                           {'\'', "&apos;", false}};

// Returns a root with the elements of a document. Ignores comments, declarations and attributes. Throws a
// CoreAnsx for malformed text.
CoreNode readXml(std::string_view text);
