#pragma once

#include "CoreAnsx.h"

#include <vector>

// Which page follows a page after an event, such as "MAST".
class CoreStte {
public:
    static constexpr int fromAny = -1;

    void addmp(int fromState, const CoreAnsx& event, int toState);    // earlier rules go first
    int getst(int state, const CoreAnsx& event) const;                // the same state without a rule

private:
    struct STATERULE {
        int fromState;
        CoreAnsx event;
        int toState;
    };
    std::vector<STATERULE> rules;
};
