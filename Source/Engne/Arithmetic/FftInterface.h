// C interface of the FFT functions: aligned memory, transforms, and arithmetic on spectra. The library
// libZeph01x64 passes the calls to its build for this CPU.
//
// A packed spectrum of N real samples is N doubles: Re 0, Re N/2, Re 1, Im 1, Re 2, Im 2 … A full spectrum is
// N complex values. A spec is a prepared transform. Only one thread at a time may use it; different specs may
// run in parallel. Transforms allocate no memory.
#pragma once

typedef struct ARCH_TYPE64FC {
    double re, im;
} ARCH_TYPE64FC;

typedef struct ARCH_TYPE32FC {
    float re, im;
} ARCH_TYPE32FC;

// How a spec scales its results. These aren't flags: any other value scales nothing.
enum FftScaling {
    FftScalesForward = 1,    // forward by 1/N
    FftScalesInverse = 2,    // inverse by 1/N
    FftScalesBoth = 4        // forward and inverse by 1/sqrt(N)
};

typedef struct RealFft RealFft;
typedef struct ComplexFft ComplexFft;
typedef struct Hilbert Hilbert;

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// Returns 1 if the build for this CPU is loaded, else 2.
int archbridge_test(void);

void* aml8u(int bytes);      // allocates memory aligned for all builds, not cleared; may return null
void afr8u(void* memory);    // frees memory from aml8u; must not be null
void astnt(int threads);     // does nothing: transforms run on the caller's thread
void agtnt(int* threads);    // sets `threads` to 1, if a build is loaded
void asftz(int mode);        // does nothing: CoreDnrm sets how the CPU treats denormals
void asdaz(int mode);        // does nothing: CoreDnrm sets how the CPU treats denormals

// Real transforms in place, between N samples and their packed spectrum. afir_ makes a spec for 2^order
// samples, and affr_ deletes it. afgr_ sets `workBytes` to 0: transforms need no work area, and `work` may be
// null. `quiet` is ignored.
void afir_(RealFft** spec, int order, int scaling, int quiet);
void afgr_(const RealFft* spec, int* workBytes);
void affri(double* data, RealFft* spec, void* work);    // samples to spectrum
void afrri(double* data, RealFft* spec, void* work);    // spectrum to samples
void affr_(RealFft* spec);

// Inverse transform of a full spectrum, of which only the bins 0 to N/2 are read. The N samples are written
// over the first N/2 bins.
void afrsi(ARCH_TYPE64FC* spectrum, RealFft* spec, void* work);

// Complex transforms of N values in place, with the same operations as real ones.
void afic_(ComplexFft** spec, int order, int scaling, int quiet);
void afgc_(const ComplexFft* spec, int* workBytes);
void affci(ARCH_TYPE64FC* data, ComplexFft* spec, void* work);    // forward
void afrci(ARCH_TYPE64FC* data, ComplexFft* spec, void* work);    // inverse
void affc_(ComplexFft* spec);

// The analytic signal. ahir_ makes a spec for any number of samples, and ahfr_ deletes it. ahxr_ writes the
// samples as real parts, and their Hilbert transform as imaginary parts. `option` is ignored.
void ahir_(Hilbert** spec, int samples, int option);
void ahxr_(ARCH_TYPE32FC* analytic, const float* samples, Hilbert* spec);
void ahfr_(Hilbert* spec);

// Arithmetic on spectra. For packed spectra, `count` is the number of doubles.
void acpfc(const double* packed, ARCH_TYPE64FC* full, int count);      // unpacks a spectrum
void ampfi(const double* a, double* b, int count);                     // b = a b
void ampf_(const double* a, const double* b, double* r, int count);    // r = a b; r may be a or b
void amfci(const ARCH_TYPE64FC* a, ARCH_TYPE64FC* b, int count);       // b = a b, of full spectra
void aafi_(const double* source, double* sum, int count);              // sum = sum + source

// Empty functions that are exported, but that no code calls.
void ecpfc(void);
void empf_(void);
void eafi_(void);
void empfi(void);
void emfci(void);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
