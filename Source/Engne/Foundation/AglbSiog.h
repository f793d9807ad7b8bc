#pragma once

#include "CorePlel.h"
#include "CorePool.h"

// What all plug-in instances of a process share. The first that asks makes it; it goes with the last that
// holds it.
struct AglbSiog {
    static CoreSptr<AglbSiog> get__();

    const CoreSptr<CorePool> pool = std::make_shared<CorePool>();
    const CoreSptr<CorePlel> elements = std::make_shared<CorePlel>();
};
