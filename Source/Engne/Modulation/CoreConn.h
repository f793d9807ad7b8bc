#pragma once

#include "CoreParm.h"
#include "CoreVcsy.h"

// A connection of a program ("CON1" to "CON4"): it carries one value a period from a chain to another through
// a sync slot. One end writes a source or a number into the slot, the other reads it into a source.
class CoreConn {
public:
    CoreConn(CoreSptr<DataSrce> sources, CoreSptr<CoreVcsy> slots);    // without slots it does nothing
    ~CoreConn() { setvl(); }
    CoreConn(const CoreConn&) = delete;
    CoreConn& operator=(const CoreConn&) = delete;

    // `written` is a source or a number; when it is "0", the slot is read into the target.
    void setvl(int slot, const CoreAnsx& written, const CoreAnsx& target);
    void setvl();    // disconnects, and clears the slot where it has written
    void updte();    // once a period

private:
    bool connected = false;
    bool writes = false;
    short slot = 0;
    CoreSptr<DataSrce> sources;
    CoreSptr<CoreVcsy> slots;
    CoreParm value;
    CoreSptr<CoreSrce> target;
};
