#pragma once

#include "CorePlel.h"
#include "CorePool.h"

// Objects that all plug-in instances of a process share. The first call of get__ makes them; they are deleted
// with the last instance that holds them.
struct AglbSiog {
    static CoreSptr<AglbSiog> get__();

    const CoreSptr<CorePool> pool = std::make_shared<CorePool>();
    const CoreSptr<CorePlel> elements = std::make_shared<CorePlel>();
};
