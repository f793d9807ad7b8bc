#include "CoreStte.h"

#include "CoreLog_.h"

#include <algorithm>

void CoreStte::addmp(int fromState, const CoreAnsx& event, int toState)
{
    rules.push_back({fromState, event, toState});
}

int CoreStte::getst(int state, const CoreAnsx& event) const
{
    const auto rule = std::ranges::find_if(rules, [&](const STATERULE& each) {
        return (each.fromState == state || each.fromState < 0) && each.event == event;
    });
    const int next = rule != rules.end() ? rule->toState : state;
    CoreLog_::debug(CoreAnsx("CoreStte: ") + state + " -> " + next + "(" + event + ")", 7, 3);
    return next;
}
