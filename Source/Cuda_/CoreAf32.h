#pragma once

#include "PartitionedConvolver.h"

// A convolution that uses the bridge's own complex FFT.
class CoreAf32 : public PartitionedConvolver {
public:
    explicit CoreAf32(const BRIDGEEXTENSION& sizes);
};
