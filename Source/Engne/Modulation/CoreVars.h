#pragma once

#include "CoreAnsx.h"
#include "CoreSmph.h"

#include <map>

// Variables: named texts that clients set for commands of several steps. Names are compared without letter
// case and surrounding spaces. Any thread may use this class.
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
