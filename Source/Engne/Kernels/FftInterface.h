// The FFT kernels' C interface: aligned memory, transforms of 2^order points in double precision, and
// products of spectra. libZeph01x64 offers it and passes each call to the build made for this CPU.
//
// A packed spectrum of N real samples is N doubles: Re 0, Re N/2, Re 1, Im 1, Re 2, Im 2 … A full spectrum is
// N complex values. A spec belongs to one thread at a time; different specs may run side by side. No
// transform allocates.
#pragma once

typedef struct ARCH_TYPE64FC {
    double re, im;
} ARCH_TYPE64FC;

typedef struct ARCH_TYPE32FC {
    float re, im;
} ARCH_TYPE32FC;

// How a spec scales: the whole value counts, anything else scales neither way.
enum FftScaling {
    FftScalesForward = 1,    // forward by 1/N
    FftScalesInverse = 2,    // inverse by 1/N: forward and inverse together give the samples back
    FftScalesBoth = 4        // each way by 1/sqrt(N)
};

typedef struct RealFft RealFft;
typedef struct ComplexFft ComplexFft;
typedef struct Hilbert Hilbert;

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// 1: a build for this CPU is loaded; 2: none is, and plain kernels serve all calls.
int archbridge_test(void);

void* aml8u(int bytes);      // memory aligned for every kernel, not cleared; null when there is none
void afr8u(void* memory);    // gives it back; null is not accepted
void astnt(int threads);     // ignored: a kernel runs on its caller's thread
void agtnt(int* threads);    // 1
void asftz(int mode);        // does nothing: CoreDnrm sets the CPU's mode
void asdaz(int mode);        // likewise

// Real transforms in place, between N samples and their packed spectrum. The work area is never touched: it
// may be null.
void afir_(RealFft** spec, int order, int scaling, int quiet);
void afgr_(const RealFft* spec, int* workBytes);
void affri(double* data, RealFft* spec, void* work);    // samples to spectrum
void afrri(double* data, RealFft* spec, void* work);    // spectrum to samples
void affr_(RealFft* spec);

// The way back from a full spectrum, of which the bins 0 to N/2 count. The N samples replace its first half.
void afrsi(ARCH_TYPE64FC* spectrum, RealFft* spec, void* work);

// Complex transforms of N values in place.
void afic_(ComplexFft** spec, int order, int scaling, int quiet);
void afgc_(const ComplexFft* spec, int* workBytes);
void affci(ARCH_TYPE64FC* data, ComplexFft* spec, void* work);    // forward
void afrci(ARCH_TYPE64FC* data, ComplexFft* spec, void* work);    // inverse
void affc_(ComplexFft* spec);

// The analytic signal of any number of samples: the samples, and their Hilbert transform as imaginary part.
void ahir_(Hilbert** spec, int samples, int option);
void ahxr_(ARCH_TYPE32FC* analytic, const float* samples, Hilbert* spec);
void ahfr_(Hilbert* spec);

// Spectra. Packed ones are counted in doubles.
void acpfc(const double* packed, ARCH_TYPE64FC* full, int count);
void ampfi(const double* a, double* b, int count);                     // b = a b
void ampf_(const double* a, const double* b, double* r, int count);    // r = a b; r may be a or b
void amfci(const ARCH_TYPE64FC* a, ARCH_TYPE64FC* b, int count);       // b = a b, of full spectra
void aafi_(const double* source, double* sum, int count);              // sum = sum + source, of any doubles

// Names that every library of the family has and nobody calls.
void ecpfc(void);
void empf_(void);
void eafi_(void);
void empfi(void);
void emfci(void);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
