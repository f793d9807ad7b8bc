#pragma once

#include "CoreNode.h"
#include "CoreOriv.h"
#include "CoreSmph.h"
#include "CoreTevn.h"
#include "CoreTthh.h"

// Announces a server to other servers, on a thread of its own. In each period, it sends the directory to all
// linked servers. If fewer than two are linked, it also broadcasts the server's record.
class CoreDdsc : public CoreTthh {
public:
    using Record = CoreDrnv::CoreRdlc;

    CoreDdsc(const CoreAnsx& broadcastAddress, int broadcastPort, int periodMilliseconds, const Record& own,
             CoreDrnv& ring);
    ~CoreDdsc() override;

    void setns(const CoreAnsx& suffix);    // sets the suffix of the server's name
    // Sets another broadcast address and record, and announces the record at once.
    void moves(const CoreAnsx& broadcastAddress, const Record& own);

    // wrtex writes a record as elements of an XML document, and readx reads it. readm reads a record from a
    // datagram.
    static void wrtex(CoreNode& parent, const Record& record);
    static Record readx(const CoreNode& node);
    static bool readm(const char* bytes, int count, Record& record);

private:
    void Execute() override;
    static std::string wrtem(const Record& record);    // returns a record's datagram, or "" if it's too long
    void broadcast();

    const int broadcastPort;
    const int period;
    CoreDrnv& ring;
    CoreTevn wake;

    CoreSmph lock;    // guards the members below
    CoreAnsx broadcastAddress;
    Record record;
    std::string packed;
};
