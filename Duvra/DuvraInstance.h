#pragma once

#include "DuvraProcessor.h"
#include "MonoDeltaBuffer.h"

#include <string_view>

// A model at work on the channels of one caller, in blocks of any size. Without a valid model and sizes that
// it can run with, it puts out silence and has no latency to tell.
class DuvraInstance {
public:
    // Throws std::invalid_argument for an unknown activation.
    DuvraInstance(int resamplerKind, bool shareOneProcessor, int channels, int blockSize,
                  std::string_view modelJson, double hostRate, double modelRate);

    void process(double* const* audio, int frames);
    int getLatencySamples();    // or −1; asked before the first block, since it clears the resamplers

private:
    struct Voice {
        void process(double* samples, int frames);

        DuvraProcessor processor;
        MonoDeltaBuffer<float> fifo;
        int blockLength;         // what the processor takes at least
        bool settled = false;    // the resamplers are filled: as much comes back as went in
    };

    int channels;
    int blockSize;
    std::vector<Voice> voices;    // one for each channel, or one for all
};
