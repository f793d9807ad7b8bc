// libZeph01x64: passes the calls of FftInterface.h to the build for this CPU.
#include "Dispatcher.h"
#include "FftFunctions.h"

namespace {

// Indexed by CpuClass, so a new class needs a name at its place here. `aid__` adds the folder and
// the ending: class Avx2 has index 7 and loads libZeph02x64l9.kernel.
constexpr const char* bCfilename[CpuClassCount] = {
    "libZeph02x64m7", "libZeph02x64m7", "libZeph02x64m7", "libZeph02x64m7", "libZeph02x64y8",
    "libZeph02x64y8", "libZeph02x64e9", "libZeph02x64l9", "libZeph02x64k0",
};

// Must be defined before the entries: their constructors add themselves to it, and the objects of
// one source file are constructed in the order of their definitions.
Dispatcher dispatcher(bCfilename);

// The last argument is the function that serves until a build is loaded, and also afterwards if
// the build lacks the name.
Entry<decltype(acpfc)> lcpfc(dispatcher, "acpfc", expandSpectrum);
Entry<decltype(ampfi)> lmpfi(dispatcher, "ampfi", multiplyInto);
Entry<decltype(ampf_)> lmpf_(dispatcher, "ampf_", multiplySpectra);
Entry<decltype(aafi_)> lafi_(dispatcher, "aafi_", addTo);
// This function and the next must come from the same build: the plain `returnMemory` reads a
// pointer that `takeMemory` stored in front of the block.
Entry<decltype(aml8u)> lml8u(dispatcher, "aml8u", takeMemory);
Entry<decltype(afr8u)> lfr8u(dispatcher, "afr8u", returnMemory);
Entry<decltype(astnt)> lstnt(dispatcher, "astnt", setThreads);
Entry<decltype(agtnt)> lgtnt(dispatcher, "agtnt", getThreads);
Entry<decltype(asftz)> lsftz(dispatcher, "asftz", setDenormalMode);
Entry<decltype(asdaz)> lsdaz(dispatcher, "asdaz", setDenormalMode);
Entry<decltype(afir_)> lfir_(dispatcher, "afir_", makeRealFft);
Entry<decltype(affr_)> lffr_(dispatcher, "affr_", dropRealFft);
Entry<decltype(afgr_)> lfgr_(dispatcher, "afgr_", realWorkBytes);
Entry<decltype(affri)> lffri(dispatcher, "affri", realForward);
Entry<decltype(afrri)> lfrri(dispatcher, "afrri", realInverse);

Entry<decltype(amfci)> lmfci(dispatcher, "amfci", multiplyFullInto);
Entry<decltype(afrsi)> lfrsi(dispatcher, "afrsi", fullInverse);
Entry<decltype(afic_)> lfic_(dispatcher, "afic_", makeComplexFft);
Entry<decltype(afgc_)> lfgc_(dispatcher, "afgc_", complexWorkBytes);
Entry<decltype(affci)> lffci(dispatcher, "affci", complexForward);
Entry<decltype(afrci)> lfrci(dispatcher, "afrci", complexInverse);
Entry<decltype(affc_)> lffc_(dispatcher, "affc_", dropComplexFft);
Entry<decltype(ahir_)> lhir_(dispatcher, "ahir_", makeHilbert);
Entry<decltype(ahxr_)> lhxr_(dispatcher, "ahxr_", makeAnalytic);
Entry<decltype(ahfr_)> lhfr_(dispatcher, "ahfr_", dropHilbert);

// Must stay below all entries: `aid__` binds those that exist when it loads the build, and once a
// build is loaded, it returns before binding. If loading fails here, the entries keep their plain
// functions.
[[maybe_unused]] const bool initializer = dispatcher.aid__();
}

int archbridge_test()
{
    // Returns 1 if a build is loaded, and 2 if the plain functions serve.
    return dispatcher.aid__() ? 1 : 2;
}

void astnt(int threads)
{
    // Tries to load the build again if that failed before. Without a build, the call has no
    // effect.
    if (dispatcher.aid__())
        lstnt(threads);
}

void agtnt(int* threads)
{
    // Without a build, `*threads` keeps the caller's value, so the caller should set it
    // beforehand.
    if (dispatcher.aid__())
        lgtnt(threads);
}

// The functions below call the loaded build, or if none is loaded, the dispatcher's own functions.
// clang-format off
void* aml8u(int bytes) { return lml8u(bytes); }
void afr8u(void* memory) { lfr8u(memory); }
void asftz(int mode) { lsftz(mode); }
void asdaz(int mode) { lsdaz(mode); }

void afir_(RealFft** spec, int order, int scaling, int quiet) { lfir_(spec, order, scaling, quiet); }
void afgr_(const RealFft* spec, int* workBytes) { lfgr_(spec, workBytes); }
void affri(double* data, RealFft* spec, void* work) { lffri(data, spec, work); }
void afrri(double* data, RealFft* spec, void* work) { lfrri(data, spec, work); }
void afrsi(ARCH_TYPE64FC* spectrum, RealFft* spec, void* work) { lfrsi(spectrum, spec, work); }
void affr_(RealFft* spec) { lffr_(spec); }

void afic_(ComplexFft** spec, int order, int scaling, int quiet) { lfic_(spec, order, scaling, quiet); }
void afgc_(const ComplexFft* spec, int* workBytes) { lfgc_(spec, workBytes); }
void affci(ARCH_TYPE64FC* data, ComplexFft* spec, void* work) { lffci(data, spec, work); }
void afrci(ARCH_TYPE64FC* data, ComplexFft* spec, void* work) { lfrci(data, spec, work); }
void affc_(ComplexFft* spec) { lffc_(spec); }

void ahir_(Hilbert** spec, int samples, int option) { lhir_(spec, samples, option); }
void ahxr_(ARCH_TYPE32FC* analytic, const float* samples, Hilbert* spec) { lhxr_(analytic, samples, spec); }
void ahfr_(Hilbert* spec) { lhfr_(spec); }

void acpfc(const double* packed, ARCH_TYPE64FC* full, int count) { lcpfc(packed, full, count); }
// The plain functions behind this, `ampf_` and `aafi_` take `count` in doubles, but the one behind
// `amfci` takes it in complex values.
void ampfi(const double* a, double* b, int count) { lmpfi(a, b, count); }
void ampf_(const double* a, const double* b, double* r, int count) { lmpf_(a, b, r, count); }
void amfci(const ARCH_TYPE64FC* a, ARCH_TYPE64FC* b, int count) { lmfci(a, b, count); }
void aafi_(const double* source, double* sum, int count) { lafi_(source, sum, count); }
// clang-format on
