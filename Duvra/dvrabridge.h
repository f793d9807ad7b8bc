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

// Writes and returns the approximate latency in the caller's samples, or −1 without an instance, or if its
// model, a rate or a size is invalid. Only call it before the first block, as it can clear the resamplers.
int dvrabridge_getla(DuvraInstance* instance, int* latency);

void dvrabridge_freei(DuvraInstance* instance);
}
#pragma GCC visibility pop
