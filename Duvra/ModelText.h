#pragma once

#include "WaveNet.h"

#include <optional>
#include <string_view>

// Reads a model from its JSON text, whose bytes are Latin-1 characters. What the text leaves out is 0 or
// empty. Nothing comes back for a text that is no JSON object or array, and for a model whose parts don't fit
// together. Throws std::invalid_argument for an unknown activation.
std::optional<WaveNet> readModel(std::string_view json);
