#pragma once

#include "CoreAnsx.h"

// Settings that all engines of an installation share. Change them only before anything reads them.
struct Deployment {
    CoreAnsx archiveKey = "Vorlan2 archive";    // encryption key; protects data only from a casual look
    CoreAnsx handshake = "VORLAN03";            // greeting between client and server

    static Deployment& settings();
};
