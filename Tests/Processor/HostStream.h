#pragma once

#include "CorePrcs.h"

#include <algorithm>

// Plays a signal through a processor as a host does: in blocks, the same on both channels.
struct HostStream {
    using Samples = std::vector<double>;

    CorePrcs& processor;
    long blockFrames = 512;
    bool doubles = true;
    short level = 0;    // the host's process level, such as HostBlock::offline

    std::array<Samples, 2> play(const Samples& signal)
    {
        return doubles ? play<double>(signal) : play<float>(signal);
    }

private:
    template <class Sample>
    std::array<Samples, 2> play(const Samples& signal)
    {
        const std::vector<Sample> input(signal.begin(), signal.end());
        std::vector<Sample> outputs[2] = {input, input};
        const long frames = static_cast<long>(signal.size());
        for (long begin = 0; begin < frames; begin += blockFrames)
            processor.prcss(
                {.inputs = {.rows = {&input[begin], &input[begin]}, .doubles = doubles},
                 .outputs = {.rows = {&outputs[0][begin], &outputs[1][begin]}, .doubles = doubles},
                 .frames = std::min(blockFrames, frames - begin),
                 .level = level});
        return {Samples(outputs[0].begin(), outputs[0].end()), Samples(outputs[1].begin(), outputs[1].end())};
    }
};
