#pragma once

#include "CoreAnsx.h"

#include <vector>

// The rules by which an event, such as "MAST", leads from a page to another page.
class CoreStte {
public:
    static constexpr int fromAny = -1;

    void addmp(int fromState, const CoreAnsx& event, int toState);    // adds a rule; earlier rules win
    int getst(int state, const CoreAnsx& event) const;    // returns the next state; without a rule, `state`

private:
    struct STATERULE {
        int fromState;
        CoreAnsx event;
        int toState;
    };
    std::vector<STATERULE> rules;
};
