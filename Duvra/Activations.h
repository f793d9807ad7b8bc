#pragma once

#include <cstdint>
#include <string_view>

// The activation functions of a model. They work in place on planar blocks: `rows` channels of `cols` frames.
namespace Activations {

using Function = void (*)(float* block, std::uint64_t rows, std::uint64_t cols);

// Returns a function by its name. Throws std::invalid_argument for an unknown name.
Function getActivationFuncArray(std::string_view name);
// Returns whether the function multiplies the first half of the rows by gates from the second half. The first
// half then holds the result.
bool isGated(std::string_view name);

}
