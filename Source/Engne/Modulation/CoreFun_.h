#pragma once

#include "CoreGfun.h"
#include "CoreParm.h"

// A function unit of a program ("FUN1" to "FUN24"): a function of two inputs, written into the source that
// bears its name. It takes no lock: whoever changes it keeps the update away.
class CoreFun_ {
public:
    CoreFun_(const CoreAnsx& name, const CoreSptr<DataSrce>& sources);

    void setvl(const CoreAnsx& a, const CoreAnsx& b, const CoreAnsx& functionKey, bool unbounded);
    void setia(const CoreAnsx& source) { a.setsr(source, -1, 1); }
    void setib(const CoreAnsx& source) { b.setsr(source, -1, 1); }
    void setfn(const CoreAnsx& key);    // heard at once, also when no input moves

    void updte();    // once a period

    const CoreParm& getfa() const { return a; }
    const CoreParm& getfb() const { return b; }
    CoreAnsx getfn() const { return function->getky(); }
    bool getdb() const { return unbounded; }

private:
    CoreParm a, b;
    CoreSptr<CoreSrce> output;
    const CoreGfun* function = DataGfun().getgf(1, "");
    bool unbounded = false;
    double lastA, lastB;    // NaN before the first update with this function
};
