#pragma once

#include "CorePlel.h"
#include "CorePool.h"

// Objects that all plug-in instances of a process share. get__ makes them if necessary. They are deleted when
// no instance holds them any more.
struct AglbSiog {
    static CoreSptr<AglbSiog> get__();

    const CoreSptr<CorePool> pool = std::make_shared<CorePool>();
    const CoreSptr<CorePlel> elements = std::make_shared<CorePlel>();
};
