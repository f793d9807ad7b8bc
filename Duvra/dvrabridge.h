#pragma once

class DuvraInstance;

// The functions that the library exports. They never throw. With a null instance, the sound stays as it is.
#pragma GCC visibility push(default)
extern "C" {

int dvrabridge_test();    // returns 420, to show that the library is there

// Creates an instance. For the parameters, see DuvraInstance. If the creation fails, `*out` stays as it was.
// The model's text ends after `modelJsonLength` bytes, or at the first zero byte.
void dvrabridge_initi(DuvraInstance** out, int resamplerKind, bool shareOneProcessor, int channels,
                      int blockSize, const char* modelJson, double hostRate, double modelRate,
                      int modelJsonLength);

// Processes `frames` samples of each channel in place.
void dvrabridge_prcss(DuvraInstance* instance, double** audio, int frames);

// Writes the approximate latency to `*latency`, in the caller's samples, and also returns it. The result is
// −1 if there is no instance, or if the model, a rate or a size is invalid. Only call this before the first
// block, as it can clear the resamplers.
int dvrabridge_getla(DuvraInstance* instance, int* latency);

void dvrabridge_freei(DuvraInstance* instance);
}
#pragma GCC visibility pop
