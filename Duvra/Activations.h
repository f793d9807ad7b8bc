#pragma once

#include <cstdint>
#include <string_view>

// The seven activations of a model. Each works in place on a planar block: `rows` channels of `cols` frames.
namespace Activations {

using Function = void (*)(float* block, std::uint64_t rows, std::uint64_t cols);

Function getActivationFuncArray(std::string_view name);    // throws std::invalid_argument for any other name
bool isGated(std::string_view name);    // the second half of the rows gates the first, which holds the result

}
