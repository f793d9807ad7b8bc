#pragma once

#include <chrono>

// Within that time a second press belongs to the first.
inline constexpr std::chrono::milliseconds doubleClick(400);
