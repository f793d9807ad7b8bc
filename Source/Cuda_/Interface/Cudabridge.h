#pragma once

// The functions of the GPU bridge, the library VoCuBr03. The engine doesn't link the bridge, but looks up
// each function by its name.
//
// The caller must delete every object that it receives, even if the function that made the object returned
// false. Only one thread at a time may use an object. The functions that delete objects accept null pointers.

class CoreFc32;    // a plan for batches of real FFTs
class CoreOp32;    // a convolution that uses real FFTs
class CoreAf32;    // a convolution that uses complex FFTs

// The sizes of a convolution object, in samples unless said otherwise.
struct BRIDGEEXTENSION {
    long iPartitions;    // number of partitions that the response is cut into
    long iBlocksize;     // samples that one call takes and returns
    long iMirror;        // distance from a sample in the caller's output ring back to its copy
    long iBins;          // complex values in a spectrum: FFT size / 2 + 1 for CoreOp32, FFT size for CoreAf32
    long iIrlength;
    long iPartsize;
    long iFftsize;    // length of each FFT: a power of two, at least iBlocksize + iPartsize - 1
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

// A plan transforms `batch` rows from `in` to `out`, both in host memory, without scaling. Direction -1
// transforms n real samples to n / 2 + 1 complex bins, and 1 transforms them back. In both buffers, each row
// needs room for n / 2 + 1 bins.
bool cudabridge_plan_(int n, void* in, void* out, int direction, int batch, CoreFc32** plan);
void cudabridge_despl(CoreFc32* plan);    // deletes a plan
void cudabridge_exect(CoreFc32* plan);    // runs a plan

// Each call of cnm15, cnm16 or cnm17 convolves one block of one channel. The left channel must come first.
// `ring` is the caller's buffer for output that overlaps later blocks. `position` is the index of the block's
// first sample in `ring`. While `*load` is true, each call loads `response`.
//
// Several objects can form a group: they add up their output spectra in a shared buffer, the group sum. The
// first object (mode 0) makes the sum, others (mode 1) add to it, and the last one (mode 2) outputs the sum.
// An object with mode 3 has no group. `count` is the size of the group sum in complex values. The sum holds
// pairs of a left and a right spectrum. `pair` is the index of the pair that a call uses, from 0.
bool cudabridge_op32p(BRIDGEEXTENSION* sizes, CoreOp32** object);    // makes an object
void cudabridge_op32d(CoreOp32* object);                             // deletes an object
// Clears the responses, and the output spectra of later blocks. To load a response again, set `*load`.
void cudabridge_op32c(CoreOp32* object);
bool cudabridge_opchp(CoreOp32* object, void** groupSum, short mode, long count);    // joins a group
void cudabridge_opchd(CoreOp32* object);                                             // leaves the group
// Convolve a block. `responseSet` and `accumulatorSet` are 0 for the left channel, and 1 for the right one. A
// call that loads `response` with `responseSet` 1 sets `*load` to false. If both channels have the same
// response, `responseSet` can be 1 for both, to load the response only once. cnm15 uses no group sum, and
// `channel` is both its `responseSet` and its `accumulatorSet`.
void cudabridge_cnm15(CoreOp32* object, double* in, double* out, double* response, double* ring,
                      long position, short channel, bool* load);
void cudabridge_cnm16(CoreOp32* object, double* in, double* out, double* response, double* ring,
                      long position, short responseSet, short accumulatorSet, bool* load, short pair);

// The same operations for CoreAf32. cnm17 corresponds to cnm16.
bool cudabridge_af32p(BRIDGEEXTENSION* sizes, CoreAf32** object);
void cudabridge_af32d(CoreAf32* object);
void cudabridge_af32c(CoreAf32* object);
bool cudabridge_afchp(CoreAf32* object, void** groupSum, short mode, long count);
void cudabridge_afchd(CoreAf32* object);
void cudabridge_cnm17(CoreAf32* object, double* in, double* out, double* response, double* ring,
                      long position, short responseSet, short accumulatorSet, bool* load, short pair);
}
