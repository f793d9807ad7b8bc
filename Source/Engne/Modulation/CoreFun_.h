#pragma once

#include "CoreGfun.h"
#include "CoreParm.h"

// A function unit of a program ("FUN1" to "FUN24"): computes a function of two inputs, and writes the result
// into the modulation source that has the unit's name. It isn't thread-safe.
class CoreFun_ {
public:
    CoreFun_(const CoreAnsx& name, const CoreSptr<DataSrce>& sources);

    // `a` and `b` are sources or numbers. With `unbounded`, the result may leave the range from -1 to 1.
    void setvl(const CoreAnsx& a, const CoreAnsx& b, const CoreAnsx& functionKey, bool unbounded);
    void setia(const CoreAnsx& source) { a.setsr(source, -1, 1); }
    void setib(const CoreAnsx& source) { b.setsr(source, -1, 1); }
    void setfn(const CoreAnsx& key);    // sets the function, and makes the next update compute the result

    void updte();    // writes the result into the output source; called every update period

    const CoreParm& getfa() const { return a; }
    const CoreParm& getfb() const { return b; }
    CoreAnsx getfn() const { return function->getky(); }
    bool getdb() const { return unbounded; }

private:
    CoreParm a, b;
    CoreSptr<CoreSrce> output;
    const CoreGfun* function = DataGfun().getgf(1, "");
    bool unbounded = false;
    double lastA, lastB;    // inputs at the last update; NaN after a change of the function
};
