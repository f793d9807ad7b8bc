#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

using Samples = std::vector<double>;

// Returns repeatable noise between −1 and 1.
inline Samples noise(unsigned seed, int count)
{
    Samples samples(count);
    for (double& sample : samples) {
        seed = (seed * 1103515245u + 12345u) & 0x7FFFFFFFu;
        sample = seed / 1073741824.0 - 1.0;
    }
    return samples;
}

// Returns noise that fades out linearly, like a reverb.
inline Samples reverb(unsigned seed, int count)
{
    Samples samples = noise(seed, count);
    for (int i = 0; i < count; ++i)
        samples[i] *= 1.0 - i / double(count);
    return samples;
}

// Returns the direct convolution, as long as the input. It adds up partial sums of 128 taps: a single long
// sum would have larger rounding errors than the engines under test.
inline Samples convolution(const Samples& input, const Samples& response)
{
    Samples output(input.size());
    for (size_t first = 0; first < response.size(); first += 128) {
        Samples sum(input.size());
        for (size_t tap = first; tap < std::min(first + 128, response.size()); ++tap)
            for (size_t i = tap; i < sum.size(); ++i)
                sum[i] += response[tap] * input[i - tap];
        for (size_t i = 0; i < sum.size(); ++i)
            output[i] += sum[i];
    }
    return output;
}

// Returns the largest difference between two samples at the same place; 1e300 if the lengths differ, or if a
// sample isn't a number.
inline double furthest(const Samples& a, const Samples& b)
{
    double distance = a.size() == b.size() ? 0.0 : 1e300;
    for (size_t i = 0; i < std::min(a.size(), b.size()); ++i)
        distance = std::max(distance, a[i] == a[i] && b[i] == b[i] ? std::abs(a[i] - b[i]) : 1e300);
    return distance;
}

// Returns the largest difference, divided by the largest expected sample: the rounding error of a sum grows
// with its largest terms.
inline double deviation(const Samples& output, const Samples& expected)
{
    double largest = 0;
    for (double sample : expected)
        largest = std::max(largest, std::abs(sample));
    return furthest(output, expected) / largest;
}
