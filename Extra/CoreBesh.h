#pragma once

#include "AudioProcessor.h"

// The effects as a host finds them in the library, by name. A handle is a cell that holds the pointer to its
// effect. It belongs to the caller, who uses it on one thread at a time and gives it back to the matching
// "f". Gains are in dB, times in milliseconds; channels are processed in place.

using OversampledCallback = void (*)(void* user, double** channels, int samples);

// Runs the caller's own effect at the oversampled rate.
class CoreOvrs final : public AudioProcessor {
public:
    CoreOvrs(OversampledCallback effect, void* effectUser) : callback(effect), user(effectUser) {}

private:
    void processDsp(double** channels, int samples) override { callback(user, channels, samples); }
    void oversampleSetup() override {}

    OversampledCallback callback;
    void* user;
};

#pragma GCC visibility push(default)
extern "C" {
int extrbridge_test();    // 1: the library is there

// The limiter
void extrbridge_hlmti(void** handle, int channels, int blockSize, int sampleRate, int oversample,
                      bool autoRelease);
void extrbridge_hlmtr(void* handle, double inputGain, double outputGain, double gain, double dryWet,
                      double attack, double release, double tempo);
void extrbridge_hlmtg(void* handle, double* gainReduction);    // the deepest since the last call
void extrbridge_hlmtp(void* handle, double** channels, int frames);
void extrbridge_hlmtf(void* handle);

// The oversampler
void extrbridge_hovri(void** handle, int channels, int blockSize, int sampleRate, int oversample,
                      OversampledCallback callback, void* user);
void extrbridge_hovrp(void* handle, double** channels, int frames);
void extrbridge_hovrf(void* handle);
}
#pragma GCC visibility pop
