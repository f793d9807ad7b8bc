#pragma once

#include "CoreAnsx.h"

// Settings that all engines of an installation share. A deployment can change them when the engine starts,
// before anything reads them.
struct Deployment {
    CoreAnsx archiveKey = "Vorlan2 archive";    // key of enciphered items: only hides them from a casual look
    CoreAnsx handshake = "VORLAN03";    // the eight characters that client and server greet each other with

    static Deployment& settings();
};
