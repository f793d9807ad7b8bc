#include "Activations.h"

#include <Eigen/Core>
#include <algorithm>
#include <stdexcept>

namespace {

using Values = Eigen::Map<Eigen::ArrayXf>;

auto softsign(const auto& x)
{
    return x / (x.abs() + 1.0f);
}

// Calls `work` with the two halves of a block: the filter, then the gate.
void withGate(float* block, std::uint64_t rows, std::uint64_t cols, auto work)
{
    const std::uint64_t half = rows / 2 * cols;
    work(Values(block, half), Values(block + half, half));
}

struct Activation {
    std::string_view name;
    bool gated;
    Activations::Function function;
};

constexpr Activation activations[] = {
    {"tanh", false,
     [](float* block, std::uint64_t rows, std::uint64_t cols) {
         Values x(block, rows * cols);
         x = x.tanh();
     }},
    {"sigmoid", false,
     [](float* block, std::uint64_t rows, std::uint64_t cols) {
         Values x(block, rows * cols);
         x = x.logistic();
     }},
    {"relu", false,
     [](float* block, std::uint64_t rows, std::uint64_t cols) {
         Values x(block, rows * cols);
         x = x.max(0.0f);
     }},
    {"softsign", false,
     [](float* block, std::uint64_t rows, std::uint64_t cols) {
         Values x(block, rows * cols);
         x = softsign(x);
     }},
    {"linear", false, [](float*, std::uint64_t, std::uint64_t) {}},
    {"gated", true,
     [](float* block, std::uint64_t rows, std::uint64_t cols) {
         withGate(block, rows, cols, [](Values x, Values gate) { x = x.tanh() * gate.logistic(); });
     }},
    {"softgated", true,
     [](float* block, std::uint64_t rows, std::uint64_t cols) {
         withGate(block, rows, cols, [](Values x, Values gate) { x = softsign(x) * softsign(gate); });
     }},
};

const Activation* find(std::string_view name)
{
    const auto* found = std::ranges::find(activations, name, &Activation::name);
    return found == std::end(activations) ? nullptr : found;
}

}

Activations::Function Activations::getActivationFuncArray(std::string_view name)
{
    if (const Activation* found = find(name))
        return found->function;
    throw std::invalid_argument("Received unkown activation name.");
}

bool Activations::isGated(std::string_view name)
{
    const Activation* found = find(name);
    return found && found->gated;
}
