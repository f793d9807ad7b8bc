#pragma once

#include "PartitionedConvolver.h"

// The convolution of the first kind transforms real samples, with cuFFT.
class CoreOp32 : public PartitionedConvolver {
public:
    explicit CoreOp32(const BRIDGEEXTENSION& sizes);

    void excto(const ChannelBlock& block);    // the same as exctc, but always alone
};
