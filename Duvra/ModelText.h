#pragma once

#include "WaveNet.h"

#include <optional>
#include <string_view>

// Reads a model from its JSON text, in Latin-1. Values that the text leaves out are 0 or empty. Returns
// nothing if the text is too large, nested too deeply or no JSON object or array, or if the parts of the
// model don't fit together. Throws std::invalid_argument for an unknown activation.
std::optional<WaveNet> readModel(std::string_view json);
