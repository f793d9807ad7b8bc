#pragma once

#include "PartitionedConvolver.h"

// A convolution that transforms complex samples, with the bridge's own FFT.
class CoreAf32 : public PartitionedConvolver {
public:
    explicit CoreAf32(const BRIDGEEXTENSION& sizes);
};
