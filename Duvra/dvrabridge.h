#pragma once

class DuvraInstance;

// The library's only boundary. No error crosses it: an instance that could not be created leaves `*out` as it
// was, and the other functions take a null pointer for an instance that puts out nothing.
#pragma GCC visibility push(default)
extern "C" {

int dvrabridge_test();    // 420, from a library that is there

// The model's text ends after `modelJsonLength` bytes or at the first zero byte.
void dvrabridge_initi(DuvraInstance** out, int resamplerKind, bool shareOneProcessor, int channels,
                      int blockSize, const char* modelJson, double hostRate, double modelRate,
                      int modelJsonLength);

// Processes `frames` samples of each channel in place.
void dvrabridge_prcss(DuvraInstance* instance, double** audio, int frames);

// Writes and returns the latency in the caller's samples, or −1 when the model or the sizes are not valid. It
// is asked before the first block, since it clears the resamplers.
int dvrabridge_getla(DuvraInstance* instance, int* latency);

void dvrabridge_freei(DuvraInstance* instance);
}
#pragma GCC visibility pop
