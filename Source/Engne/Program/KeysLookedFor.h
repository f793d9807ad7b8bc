#pragma once

#include "CoreNode.h"

#include <set>

// A key that no reader looks for does nothing, and its author hears nothing of his mistake. While there is
// one of these, it learns which keys are looked for on this thread. Those that are nearly called like one of
// them, and aren't one, are slips; others without a reader may be there for somebody else.
class KeysLookedFor {
public:
    KeysLookedFor();
    ~KeysLookedFor();
    KeysLookedFor(const KeysLookedFor&) = delete;
    KeysLookedFor& operator=(const KeysLookedFor&) = delete;

    static void add(const CoreAnsx& name);    // to the one of this thread, if it has one

    struct Slip {
        CoreAnsx written, meant;
    };
    std::optional<Slip> firstSlip(const CoreNode& element) const;

private:
    std::set<std::string, std::less<>> names;    // without their numbers: those go further in some files
};
