#pragma once

#include "CoreAnsx.h"

#include <map>

// Display texts by the name of a dictionary and a key, from an XML file: `DICTIONARY` holds the dictionaries,
// each of them elements named by their key. Never changes once it is made.
class CoreDcry {
public:
    explicit CoreDcry(const CoreAnsx& file);    // empty without the file; throws when that is malformed

    // The key itself when it has no text.
    CoreAnsx getvl(const CoreAnsx& dictionary, const CoreAnsx& key) const;

private:
    using Texts = std::map<CoreAnsx, CoreAnsx>;
    std::map<CoreAnsx, Texts> dictionaries;    // names and keys are in upper case
};
