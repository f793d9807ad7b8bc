#pragma once

#include <chrono>

// Longest time between the two presses of a double click.
inline constexpr std::chrono::milliseconds doubleClick(400);
