#pragma once

#include <vector>

// Samples from -1 to 1 without a pattern, the same each time.
inline std::vector<double> noise(int count, unsigned seed = 1)
{
    std::vector<double> samples(count);
    for (double& sample : samples)
        sample = int(seed = seed * 1664525 + 1013904223) / 2147483648.0;
    return samples;
}
