#pragma once

#include "CoreNode.h"

// What the XML writer escapes is all that the reader decodes: texts of files written without escapes stay as
// they are.
struct XmlEscape {
    char character;
    std::string_view escape;
};
inline constexpr XmlEscape xmlEscapes[] = {{'&', "&amp;"}, {'<', "&lt;"}, {'>', "&gt;"}};

// Reads a document's elements into a root. Comments, declarations and attributes are passed over.
// Throws a CoreAnsx for malformed text.
CoreNode readXml(std::string_view text);
