#pragma once

#include "CoreParm.h"
#include "CoreVcsy.h"

// One end of a connection between programs ("CON1" to "CON4"). One end writes the value of a modulation
// source, or a number, into a sync slot (CoreVcsy). The other end reads the slot into a source.
class CoreConn {
public:
    CoreConn(CoreSptr<DataSrce> sources, CoreSptr<CoreVcsy> slots);    // never connects if `slots` is null
    ~CoreConn() { setvl(); }
    CoreConn(const CoreConn&) = delete;
    CoreConn& operator=(const CoreConn&) = delete;

    // Connects to a slot. `written` is the source or number to write; if it is "0", the slot is read into the
    // source `target`.
    void setvl(int slot, const CoreAnsx& written, const CoreAnsx& target);
    void setvl();    // disconnects, and clears the slot if this end writes it
    void updte();    // writes or reads the slot; called every update period

private:
    bool connected = false;
    bool writes = false;
    short slot = 0;
    CoreSptr<DataSrce> sources;
    CoreSptr<CoreVcsy> slots;
    CoreParm value;
    CoreSptr<CoreSrce> target;
};
