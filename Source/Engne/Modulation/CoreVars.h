#pragma once

#include "CoreAnsx.h"
#include "CoreSmph.h"

#include <map>

// The variable bank: named texts through which clients drive commands of several steps. Names match trimmed
// and regardless of letter case. Any thread may use it.
class CoreVars {
public:
    void addit(const CoreAnsx& name, const CoreAnsx& value);    // sets a variable
    // Returns a value; "0" if the value is "NULL", and an empty text for an unknown name.
    CoreAnsx getit(const CoreAnsx& name) const;
    void free_();    // removes all variables

private:
    mutable CoreSmph lock;
    std::map<CoreAnsx, CoreAnsx> values;
};
