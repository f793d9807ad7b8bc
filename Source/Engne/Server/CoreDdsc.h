#pragma once

#include "CoreNode.h"
#include "CoreOriv.h"
#include "CoreSmph.h"
#include "CoreTevn.h"
#include "CoreTthh.h"

// Makes a server known: each period it broadcasts what the server says of itself, as long as fewer than two
// others are linked, and has the ring tell its directory to those that are.
class CoreDdsc : public CoreTthh {
public:
    using Record = CoreDrnv::CoreRdlc;

    CoreDdsc(const CoreAnsx& broadcastAddress, int broadcastPort, int periodMilliseconds, const Record& own,
             CoreDrnv& ring);
    ~CoreDdsc() override;

    void setns(const CoreAnsx& suffix);
    void moves(const CoreAnsx& broadcastAddress, const Record& own);    // and says so at once

    // Records as elements of a document, and packed: as an archive that fits in one datagram.
    static void wrtex(CoreNode& parent, const Record& record);
    static Record readx(const CoreNode& node);
    static bool readm(const char* bytes, int count, Record& record);

private:
    void Execute() override;
    static std::string wrtem(const Record& record);
    void broadcast();

    const int broadcastPort;
    const int period;
    CoreDrnv& ring;
    CoreTevn wake;

    CoreSmph lock;    // guards what follows
    CoreAnsx broadcastAddress;
    Record record;
    std::string packed;
};
