#pragma once

#include "ResamplerBase.h"
#include "WaveNet.h"

#include <memory>

// A network with the resamplers around it, for one channel.
class DuvraProcessor {
public:
    // `resamplerKind`: 0 is LagrangeResampler, 1 FastR8bResampler, 2 HiQR8bResampler. With any other kind,
    // the rate isn't converted.
    DuvraProcessor(int blockSize, double hostRate, double modelRate, const WaveNet& network,
                   int resamplerKind);

    // Processes `frames` samples of inBuffer, and returns how many samples of outBuffer are the result.
    int process(int frames);
    int getLatencySamples();    // returns the resamplers' latencies, added up without regard to their rates

    std::unique_ptr<ResamplerBase> inResampler;
    std::unique_ptr<ResamplerBase> outResampler;
    std::vector<float> inBuffer;
    std::vector<float> outBuffer;

private:
    WaveNet network;
};
