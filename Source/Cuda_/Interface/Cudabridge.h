#pragma once

// What the GPU convolution bridge, the library VoCuBr03, offers to the engine. The engine doesn't link the
// bridge but looks each function up by its name: decltype(&cudabridge_devcs) is the type of the pointer that
// it keeps. The functions stand here in the order in which it binds them.
//
// Every object belongs to the caller, also one whose creation answered false, and is driven by one thread at
// a time. The functions that destroy one take a null pointer and do nothing.

class CoreFc32;    // a plan for batches of real FFTs
class CoreOp32;    // a convolution that transforms real samples
class CoreAf32;    // a convolution that transforms complex samples

// The sizes of a convolution object, in samples unless said otherwise.
struct BRIDGEEXTENSION {
    long iPartitions;    // how many partitions the response is cut into
    long iBlocksize;     // what one call takes in, and gives back
    long iMirror;        // from a place in the caller's output ring down to its mirror copy
    long iBins;          // complex values in a spectrum: FFT size / 2 + 1 for CoreOp32, FFT size for CoreAf32
    long iIrlength;      // the impulse response
    long iPartsize;      // a partition of it
    long iFftsize;       // a power of two, at least block + partition - 1
};

extern "C" {

int cudabridge_devcs();                            // the number of devices
int cudabridge_init_(int device);                  // makes it current; 0 when that worked
bool cudabridge_cudav(int device, char** text);    // describes it in 256 bytes; false: its driver is too old
int cudabridge_check();
void cudabridge_versn(char** text);                  // the bridge's version, into 256 bytes
bool cudabridge_mallc(void** pointer, int bytes);    // host memory that the device can copy from and to
void cudabridge_free_(void* pointer);

// A plan transforms its host input into its host output: batch rows of n real samples, each in the room of
// its n / 2 + 1 complex bins. Direction -1 goes to the spectrum, 1 comes back, and nothing is scaled.
bool cudabridge_plan_(int n, void* in, void* out, int direction, int batch, CoreFc32** plan);
void cudabridge_despl(CoreFc32* plan);
void cudabridge_exect(CoreFc32* plan);

// A convolution object takes one block of one channel a call, the left channel first. `ring` is the caller's
// output ring and `position` the place in it of the block's first sample. While `*load` is set the response
// is read anew; the call for response set 1 clears it.
//
// Objects can add up their spectra in a bank: the first (mode 0) makes it, others add to it (1), the last (2)
// puts out the sum, and an object alone (3) has none. The bank holds `count` complex values, two spectra for
// each `link` in use.
bool cudabridge_op32p(BRIDGEEXTENSION* sizes, CoreOp32** object);
void cudabridge_op32d(CoreOp32* object);
void cudabridge_op32c(CoreOp32* object);    // forgets the response too: set *load for the next block
bool cudabridge_opchp(CoreOp32* object, void** bank, short mode, long count);
void cudabridge_opchd(CoreOp32* object);
void cudabridge_cnm15(CoreOp32* object, double* in, double* out, double* response, double* ring,
                      long position, short channel, bool* load);
void cudabridge_cnm16(CoreOp32* object, double* in, double* out, double* response, double* ring,
                      long position, short responseSet, short accumulatorSet, bool* load, short link);

bool cudabridge_af32p(BRIDGEEXTENSION* sizes, CoreAf32** object);
void cudabridge_af32d(CoreAf32* object);
void cudabridge_af32c(CoreAf32* object);
bool cudabridge_afchp(CoreAf32* object, void** bank, short mode, long count);
void cudabridge_afchd(CoreAf32* object);
void cudabridge_cnm17(CoreAf32* object, double* in, double* out, double* response, double* ring,
                      long position, short responseSet, short accumulatorSet, bool* load, short link);
}
