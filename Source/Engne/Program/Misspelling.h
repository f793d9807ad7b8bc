#pragma once

#include "CoreAnsx.h"

#include <vector>

// Returns the word that was probably meant: it differs from the written one in letter case, in blanks, or by
// a single typing error. Returns an empty text if there is no such word. LFO can mean LFO1, but LFO9 can't.
CoreAnsx probablyMeant(const CoreAnsx& written, const std::vector<CoreAnsx>& words);

// Returns the text without its digits.
std::string withoutNumber(std::string text);
