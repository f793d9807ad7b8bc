#pragma once

#include "CoreAnsx.h"

#include <map>

// Display texts, each found by the name of a dictionary and a key. They come from an XML file, whose element
// `DICTIONARY` holds the dictionaries. Each dictionary has an element for each key. A CoreDcry never changes
// after its construction, so any thread may read it.
class CoreDcry {
public:
    // Reads the texts of a file; without the file, there are no texts. Throws if the file is malformed.
    explicit CoreDcry(const CoreAnsx& file);

    // Returns the text for a key, or the key itself if there is no text. Both arguments must be in upper
    // case.
    CoreAnsx getvl(const CoreAnsx& dictionary, const CoreAnsx& key) const;

private:
    using Texts = std::map<CoreAnsx, CoreAnsx>;
    std::map<CoreAnsx, Texts> dictionaries;    // names and keys are in upper case
};
