#pragma once

#include "CoreAnsx.h"

// What the engines of one installation have in common, and a deployment can make its own. It is set once,
// when the engine starts, before anything reads it.
struct Deployment {
    CoreAnsx archiveKey = "Vorlan2 archive";    // hides enciphered items from a casual look, no more
    CoreAnsx handshake = "VORLAN03";    // the eight characters that client and server greet each other with

    static Deployment& settings();
};
