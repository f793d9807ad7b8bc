#pragma once

#include "DuvraProcessor.h"
#include "MonoDeltaBuffer.h"

#include <string_view>

// Runs a model on the channels of a caller, in blocks of any size. If the model, a rate or a size is invalid,
// the output is silent.
class DuvraInstance {
public:
    // For `resamplerKind`, see DuvraProcessor. With `shareOneProcessor`, only the first channel is processed,
    // and the result is copied to the other channels. Throws std::invalid_argument for an unknown activation.
    DuvraInstance(int resamplerKind, bool shareOneProcessor, int channels, int blockSize,
                  std::string_view modelJson, double hostRate, double modelRate);

    void process(double* const* audio, int frames);
    // Returns the approximate latency in samples, or −1 if anything is invalid. Only call it before the first
    // block, as it can clear the resamplers.
    int getLatencySamples();

private:
    struct Voice {
        void process(double* samples, int frames);

        DuvraProcessor processor;
        MonoDeltaBuffer<float> fifo;
        int blockLength;         // the processor takes multiples of this number of samples
        bool settled = false;    // whether the processor last returned as many samples as it took
    };

    int channels;
    int blockSize;
    std::vector<Voice> voices;    // a voice for each channel, or a single voice for all
};
