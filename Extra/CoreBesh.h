#pragma once

#include "AudioProcessor.h"

// The functions that the library exports for its effects. The last letter says what a function does: "i"
// creates an effect, "r" sets its controls, "g" reads its meter, "p" processes a block in place, "f" frees
// the effect. The caller owns the handle, and uses it on one thread at a time. Gains are in dB, times in
// milliseconds, tempos in beats per minute.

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
int extrbridge_test();    // returns 1, to show that the library is there

// The limiter
void extrbridge_hlmti(void** handle, int channels, int blockSize, int sampleRate, int oversample,
                      bool autoRelease);
void extrbridge_hlmtr(void* handle, double inputGain, double outputGain, double gain, double dryWet,
                      double attack, double release, double tempo);
// Reads the deepest gain reduction since the last call, in dB: 0 or a negative number.
void extrbridge_hlmtg(void* handle, double* gainReduction);
void extrbridge_hlmtp(void* handle, double** channels, int frames);
void extrbridge_hlmtf(void* handle);

// The oversampler, which runs the callback at the oversampled rate
void extrbridge_hovri(void** handle, int channels, int blockSize, int sampleRate, int oversample,
                      OversampledCallback callback, void* user);
void extrbridge_hovrp(void* handle, double** channels, int frames);
void extrbridge_hovrf(void* handle);
}
#pragma GCC visibility pop
