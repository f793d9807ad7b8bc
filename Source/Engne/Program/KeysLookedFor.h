#pragma once

#include "CoreNode.h"

#include <set>

// Finds misspelt keys in a program file, which would otherwise be ignored without notice. As long as a
// KeysLookedFor exists, it notes which keys its thread looks for. A key in the file counts as misspelt if it
// differs from a noted key by a single typing error. Other unknown keys may be meant for another reader.
class KeysLookedFor {
public:
    KeysLookedFor();
    ~KeysLookedFor();
    KeysLookedFor(const KeysLookedFor&) = delete;
    KeysLookedFor& operator=(const KeysLookedFor&) = delete;

    // Notes a key in this thread's KeysLookedFor, if there is one.
    static void add(const CoreAnsx& name);

    struct Slip {
        CoreAnsx written, meant;
    };
    // Returns the first misspelt key of an element or of its children.
    std::optional<Slip> firstSlip(const CoreNode& element) const;

private:
    // Keys that were looked for, without digits: files may number keys higher than readers look.
    std::set<std::string, std::less<>> names;
};
