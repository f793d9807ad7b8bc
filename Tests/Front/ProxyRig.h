#pragma once

#include "CoreDdst.h"
#include "EngineRig.h"

// Returns a booted CoreDdst, the engine that clients use. The data folder must outlive the engine.
inline CoreSptr<CoreDdst> proxyOn(const Gains& data, int chains = 1, const std::string& keys = "")
{
    const auto services = [] {
        return CorePrcs::Services{.pool = std::make_shared<CorePool>(),
                                  .blink = std::make_shared<CoreBlnk>()};
    };
    const ProcessorSetup::Source source{.folder = data.folder / "", .text = data.setup(keys)};
    const auto engine = std::make_shared<CoreDdst>(services(), source);
    for (int i = 1; i < chains; ++i)
        engine->set__(services(), source);
    engine->boots(true);
    return engine;
}
