#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

using Samples = std::vector<double>;

// Repeatable noise between −1 and 1.
inline Samples noise(unsigned seed, int count)
{
    Samples samples(count);
    for (double& sample : samples) {
        seed = (seed * 1103515245u + 12345u) & 0x7FFFFFFFu;
        sample = seed / 1073741824.0 - 1.0;
    }
    return samples;
}

// Noise that falls to nothing.
inline Samples reverb(unsigned seed, int count)
{
    Samples samples = noise(seed, count);
    for (int i = 0; i < count; ++i)
        samples[i] *= 1.0 - i / double(count);
    return samples;
}

// The textbook sum, as long as the input.
inline Samples convolution(const Samples& input, const Samples& response)
{
    Samples output(input.size());
    for (size_t tap = 0; tap < response.size(); ++tap)
        for (size_t i = tap; i < output.size(); ++i)
            output[i] += response[tap] * input[i - tap];
    return output;
}

inline double furthest(const Samples& a, const Samples& b)
{
    double distance = a.size() == b.size() ? 0.0 : 1e300;
    for (size_t i = 0; i < std::min(a.size(), b.size()); ++i)
        distance = std::max(distance, a[i] == a[i] && b[i] == b[i] ? std::abs(a[i] - b[i]) : 1e300);
    return distance;
}
