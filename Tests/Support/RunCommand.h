#pragma once

#include "CoreAnsx.h"
#include "Properties.h"

#include <utility>
#include <vector>

using Variables = std::vector<std::pair<const char*, CoreAnsx>>;

// Runs a command of the engine step by step to its end, as the panel does. Returns the text of each step.
template <class Engine>
std::vector<CoreAnsx> runCommand(Engine& engine, const char* command, const Variables& variables = {})
{
    engine.setbv(Property::clearVariables);
    const auto set = [&](const char* name, const CoreAnsx& value) {
        engine.setbs(Property::variable, name);
        engine.setbs(Property::variableValue, value);
    };
    for (const auto& [name, value] : variables)
        set(name, value);
    set("NEXTSTEP", command);

    std::vector<CoreAnsx> texts;
    while (!engine.getbb(Property::runStep))
        texts.push_back(engine.getbs(Property::stepOutput));
    return texts;
}
