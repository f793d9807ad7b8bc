#pragma once

#include "CoreAnsx.h"
#include "CoreSmph.h"

#include <map>

// The variable bank: named texts through which clients drive commands of several steps. Names match trimmed
// and regardless of letter case. Any thread may use it.
class CoreVars {
public:
    void addit(const CoreAnsx& name, const CoreAnsx& value);    // sets a variable
    CoreAnsx getit(const CoreAnsx& name) const;    // returns a value; empty for unknown names, "0" for "NULL"
    void free_();                                  // removes all variables

private:
    mutable CoreSmph lock;
    std::map<CoreAnsx, CoreAnsx> values;
};
