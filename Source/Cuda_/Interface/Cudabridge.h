#pragma once

// The functions that the GPU bridge, the library VoCuBr03, offers to the engine. The engine doesn't link the
// bridge, but looks up each function by its name.
//
// Every object belongs to the caller, even if its creation returned false. Only one thread at a time may use
// an object. The functions that destroy objects accept null pointers.

class CoreFc32;    // a plan for batches of real FFTs
class CoreOp32;    // a convolution that transforms real samples
class CoreAf32;    // a convolution that transforms complex samples

// The sizes of a convolution object, in samples unless said otherwise.
struct BRIDGEEXTENSION {
    long iPartitions;    // number of partitions that the response is cut into
    long iBlocksize;     // samples that one call takes and returns
    long iMirror;        // distance from a sample in the caller's output ring back to its mirror copy
    long iBins;          // complex values in a spectrum: FFT size / 2 + 1 for CoreOp32, FFT size for CoreAf32
    long iIrlength;      // length of the impulse response
    long iPartsize;      // length of a partition
    long iFftsize;       // a power of two, at least block + partition - 1
};

extern "C" {

int cudabridge_devcs();              // returns the number of devices
int cudabridge_init_(int device);    // makes a device current; returns 0 on success
// Writes a description of a device into 256 bytes. Returns false if the driver or the runtime is too old.
bool cudabridge_cudav(int device, char** text);
int cudabridge_check();                // returns a version number, 0 so far
void cudabridge_versn(char** text);    // writes the bridge's version into 256 bytes
// Allocates host memory that the device can copy from and to.
bool cudabridge_mallc(void** pointer, int bytes);
void cudabridge_free_(void* pointer);

// A plan transforms `batch` rows from `in` to `out`, both in host memory. A row has n real samples, and takes
// the room of its n / 2 + 1 complex bins. Direction -1 goes to the spectrum, 1 comes back; nothing is scaled.
bool cudabridge_plan_(int n, void* in, void* out, int direction, int batch, CoreFc32** plan);
void cudabridge_despl(CoreFc32* plan);    // deletes a plan
void cudabridge_exect(CoreFc32* plan);    // runs a plan

// A convolution object takes one block of one channel in each call, the left channel first. `position` is the
// place of the block's first sample in `ring`, the caller's output ring. While `*load` is set, calls read the
// response anew. The call for response set 1 clears `*load`.
//
// Objects can add up their spectra in a bank. The first object (mode 0) makes the bank, others add to it (1),
// and the last one (2) puts out the sum. An object with mode 3 uses no bank. The bank holds `count` complex
// values, in pairs of spectra; `link` is the number of the pair that a call uses.
bool cudabridge_op32p(BRIDGEEXTENSION* sizes, CoreOp32** object);    // makes an object
void cudabridge_op32d(CoreOp32* object);                             // deletes an object
void cudabridge_op32c(CoreOp32* object);    // forgets sound and response, so set *load for the next block
bool cudabridge_opchp(CoreOp32* object, void** bank, short mode, long count);    // joins a bank
void cudabridge_opchd(CoreOp32* object);                                         // leaves the bank
// Convolve a block. An object has a response set and an accumulator set for each channel, 0 and 1. Channels
// that share a response both use response set 1. cnm15 uses the sets of its `channel`, and no bank.
void cudabridge_cnm15(CoreOp32* object, double* in, double* out, double* response, double* ring,
                      long position, short channel, bool* load);
void cudabridge_cnm16(CoreOp32* object, double* in, double* out, double* response, double* ring,
                      long position, short responseSet, short accumulatorSet, bool* load, short link);

// Operations on objects that transform complex samples. They correspond to those on CoreOp32.
bool cudabridge_af32p(BRIDGEEXTENSION* sizes, CoreAf32** object);
void cudabridge_af32d(CoreAf32* object);
void cudabridge_af32c(CoreAf32* object);
bool cudabridge_afchp(CoreAf32* object, void** bank, short mode, long count);
void cudabridge_afchd(CoreAf32* object);
void cudabridge_cnm17(CoreAf32* object, double* in, double* out, double* response, double* ring,
                      long position, short responseSet, short accumulatorSet, bool* load, short link);
}
