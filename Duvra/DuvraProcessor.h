#pragma once

#include "ResamplerBase.h"
#include "WaveNet.h"

#include <memory>

// A network with the resamplers around it, for one channel.
class DuvraProcessor {
public:
    // Kind 0 is the Lagrange resampler, 1 the fast and 2 the precise one of the kit; any other changes no
    // rate.
    DuvraProcessor(int blockSize, double hostRate, double modelRate, const WaveNet& network,
                   int resamplerKind);

    // Takes `frames` samples from the input buffer and returns how many it left in the output buffer.
    int process(int frames);
    int getLatencySamples();

    std::unique_ptr<ResamplerBase> inResampler;
    std::unique_ptr<ResamplerBase> outResampler;
    std::vector<float> inBuffer;
    std::vector<float> outBuffer;

private:
    WaveNet network;
};
