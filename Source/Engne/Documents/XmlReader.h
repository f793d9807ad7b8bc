#pragma once

#include "CoreNode.h"

#include <unordered_map>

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

// Byte order marks
inline constexpr std::string_view utf8Mark = "\xef\xbb\xbf", utf16Mark = "\xff\xfe";

// Returns the declaration with which a document begins, in lower case, or an empty text if it has none.
std::string xmlDeclaration(std::string_view document);

// Returns a document in Latin-1. Its text may have a byte order mark, and may be UTF-8 if it says so.
// `converted` holds the result if the text had to be converted.
std::string_view latin1Xml(std::string_view text, std::string& converted);

// Converts UTF-8 that isn't declared, as text editors can write it. Users' files need this before latin1Xml
// or CoreXml_::getfc.
std::string fromEditor(std::string_view text);

// Where the parts of a document stand in its text
struct XmlPlaces {
    std::unordered_map<const CoreNode*, std::string_view> elements;    // with their tags
    std::vector<std::string_view> comments;                            // in the order of the text
};

// Returns a root with the elements of a document in Latin-1. Ignores comments, declarations and attributes.
// Throws a CoreAnsx for malformed text.
CoreNode readXml(std::string_view text, XmlPlaces* places = nullptr);
