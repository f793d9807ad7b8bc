#pragma once

#include "PartitionedConvolver.h"

// A convolution that transforms real samples, with cuFFT.
class CoreOp32 : public PartitionedConvolver {
public:
    explicit CoreOp32(const BRIDGEEXTENSION& sizes);

    void excto(const ChannelBlock& block);    // convolves a block like exctc, but never uses a bank
};
