#pragma once

#include "PartitionedConvolver.h"

// A convolution that uses the real FFTs of cuFFT.
class CoreOp32 : public PartitionedConvolver {
public:
    explicit CoreOp32(const BRIDGEEXTENSION& sizes);

    void excto(const ChannelBlock& block);    // convolves a block, but never as part of a group
};
