#pragma once

#include "CoreNode.h"

#include <set>

// Finds misspelt keys in a program file, which would otherwise be ignored without notice. While a
// KeysLookedFor exists, it records the keys that its thread looks up. A key in the file is treated as
// misspelt if it differs from a recorded key by a single typing error.
class KeysLookedFor {
public:
    KeysLookedFor();
    ~KeysLookedFor();
    KeysLookedFor(const KeysLookedFor&) = delete;
    KeysLookedFor& operator=(const KeysLookedFor&) = delete;

    // Records a key in this thread's KeysLookedFor, if there is one.
    static void add(const CoreAnsx& name);

    struct Slip {
        CoreAnsx written, meant;
    };
    // Returns the first misspelt key of an element or of its children.
    std::optional<Slip> firstSlip(const CoreNode& element) const;

    // Returns the recorded keys, without their digits.
    const std::set<std::string, std::less<>>& all() const { return names; }

private:
    // The recorded keys, without their digits. So if LFO1 is recorded, LFO9 isn't treated as misspelt.
    std::set<std::string, std::less<>> names;
};
