#pragma once

#include "CoreNode.h"

struct XmlEscape {
    char character;
    std::string_view escape;
    bool written;    // or only read
};
inline constexpr XmlEscape xmlEscapes[] = {{'&', "&amp;", true},
                                           {'<', "&lt;", true},
                                           {'>', "&gt;", true},
                                           {'"', "&quot;", false},
                                           {'\'', "&apos;", false}};

// Reads a document's elements into a root. Comments, declarations and attributes are passed over.
// Throws a CoreAnsx for malformed text.
CoreNode readXml(std::string_view text);
