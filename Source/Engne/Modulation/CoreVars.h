#pragma once

#include "CoreAnsx.h"
#include "CoreSmph.h"

#include <map>

// The variable bank: named texts through which clients drive commands of several steps. Names match trimmed
// and regardless of letter case. Any thread may use it.
class CoreVars {
public:
    void addit(const CoreAnsx& name, const CoreAnsx& value);
    CoreAnsx getit(const CoreAnsx& name) const;    // empty for a name that it lacks, "0" for "NULL"
    void free_();

private:
    mutable CoreSmph lock;
    std::map<CoreAnsx, CoreAnsx> values;
};
