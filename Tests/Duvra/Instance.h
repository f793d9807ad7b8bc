/*
 * Owns one instance for a test: the constructor creates it, `run` feeds it sound, and the
 * destructor frees it. If creation fails the handle stays null, and later calls pass that null on.
 */
#pragma once

#include "dvrabridge.h"

#include <string>
#include <vector>

// An instance that is used through the C interface. `run` processes whole sounds, in blocks.
class Instance {
public:
    struct Settings {
        int kind = 3;    // kind of rate conversion; 3 converts nothing
        bool shared = false;
        int channels = 1;
        int blockSize = 512;
        double hostRate = 48000;
        double modelRate = 48000;
    };

    Instance(const std::string& model, const Settings& settings) : channels(settings.channels)
    {
        dvrabridge_initi(&handle, settings.kind, settings.shared, settings.channels, settings.blockSize,
                         model.data(), settings.hostRate, settings.modelRate, model.size());
    }
    ~Instance() { dvrabridge_freei(handle); }
    // A copy would free the same handle a second time.
    Instance(const Instance&) = delete;

    int latency()    // returns -1000 if the call gives two different results
    {
        int written = 0;
        const int returned = dvrabridge_getla(handle, &written);
        return written == returned ? returned : -1000;
    }

    std::vector<std::vector<double>> run(std::vector<std::vector<double>> sound, int blockFrames)
    {
        const int frames = sound[0].size();
        // The last block may be shorter: 3000 frames in blocks of 512 give five full ones and one
        // of 440. Each block is overwritten with its result, which is why `sound` is a copy.
        for (int start = 0; start < frames; start += blockFrames) {
            std::vector<double*> block;
            for (std::vector<double>& channel : sound)
                block.push_back(channel.data() + start);
            dvrabridge_prcss(handle, block.data(), std::min(blockFrames, frames - start));
        }
        return sound;
    }

    std::vector<double> run(const std::vector<double>& sound, int blockFrames)
    {
        // Each channel gets the same sound, and only the first result is returned, so at least one
        // channel is needed.
        return run(std::vector(channels, sound), blockFrames)[0];
    }

    DuvraInstance* handle = nullptr;

private:
    int channels;
};
