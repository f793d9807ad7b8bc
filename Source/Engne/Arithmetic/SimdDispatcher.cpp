// libQuor00x64: passes the calls of SimdInterface.h to the build for this CPU.
#include "Dispatcher.h"
#include "SimdFunctions.h"

namespace {

// The position in this list stands for the CPU class, so the order must match the class numbers.
// Classes can share a build: entries 1 to 3 name the same one, and so do entries 4 and 5. With
// fewer names than CpuClassCount, the remaining entries would silently be null.
constexpr const char* bCfilename[CpuClassCount] = {
    "libQuor01x64b0", "libQuor01x64m7", "libQuor01x64m7", "libQuor01x64m7", "libQuor01x64y8",
    "libQuor01x64y8", "libQuor01x64e9", "libQuor01x64l9", "libQuor01x64k0",
};

// Must be defined before the entries. They are constructed with it, and objects in one file are
// initialized in the order of their definitions.
Dispatcher dispatcher(bCfilename);

// An entry ties an exported name to the fallback from SimdFunctions.h. The compiler can't check
// the string against the type, so both must be changed together.
Entry<decltype(asmbridge_cnvs1)> lcvs1(dispatcher, "asmbridge_cnvs1", cnvs1);
Entry<decltype(asmbridge_cnvm2)> lcvm2(dispatcher, "asmbridge_cnvm2", cnvm2);
Entry<decltype(asmbridge_cnvm4)> lcvm4(dispatcher, "asmbridge_cnvm4", cnvm4);
Entry<decltype(asmbridge_cnvmp)> lcvmp(dispatcher, "asmbridge_cnvmp", cnvmp);
// The fallback is cnvs1 itself, just as lcvm6 falls back to cnvm2.
Entry<decltype(asmbridge_cnvs5)> lcvs5(dispatcher, "asmbridge_cnvs5", cnvs1);
Entry<decltype(asmbridge_cnvm6)> lcvm6(dispatcher, "asmbridge_cnvm6", cnvm2);
Entry<decltype(asmbridge_maaca)> lmaca(dispatcher, "asmbridge_maaca", maaca);
Entry<decltype(asmbridge_maacf)> lmacf(dispatcher, "asmbridge_maacf", maacf);
Entry<decltype(asmbridge_mixr1)> lmxr1(dispatcher, "asmbridge_mixr1", mixr1);
Entry<decltype(asmbridge_mixr2)> lmxr2(dispatcher, "asmbridge_mixr2", mixr2);
Entry<decltype(asmbridge_mixr3)> lmxr3(dispatcher, "asmbridge_mixr3", mixr3);
Entry<decltype(asmbridge_mixr4)> lmxr4(dispatcher, "asmbridge_mixr4", mixr4);
Entry<decltype(asmbridge_mkefo)> lmkfo(dispatcher, "asmbridge_mkefo", mkefo);
Entry<decltype(asmbridge_kllad)> lklad(dispatcher, "asmbridge_kllad", kllad);

// Calls aid__ during static initialization. It must stay below the entries, so that they are
// constructed by then.
[[maybe_unused]] const bool initializer = dispatcher.aid__();
}

int asmbridge_test()
{
    // Neither result is 0, so callers must compare with 1 instead of testing for true.
    return dispatcher.aid__() ? 1 : 2;
}

// Each 64-bit CPU has SSE2, so any loaded build has SIMD functions.
bool asmbridge_issm2()
{
    return dispatcher.aid__();
}

// The functions below, except the last two, call the loaded build. If none is loaded, they call the
// dispatcher's own functions. x is the input, h the response, y the output, and r the ring (cnvmp: sums).
// clang-format off
void asmbridge_cnvs1(const double* xl, const double* xr, double* yl, double* yr, const double* hl, const double* hr,
                     double* rl, double* rr, ptrdiff_t n, ptrdiff_t p, void* unused)
{
    lcvs1(xl, xr, yl, yr, hl, hr, rl, rr, n, p, unused);
}
void asmbridge_cnvs5(const double* xl, const double* xr, double* yl, double* yr, const double* hl, const double* hr,
                     double* rl, double* rr, ptrdiff_t n, ptrdiff_t p, void* unused)
{
    lcvs5(xl, xr, yl, yr, hl, hr, rl, rr, n, p, unused);
}
void asmbridge_cnvm2(const double* x, double* y, const double* h, double* r, ptrdiff_t n, ptrdiff_t p)
{
    lcvm2(x, y, h, r, n, p);
}
void asmbridge_cnvm6(const double* x, double* y, const double* h, double* r, ptrdiff_t n, ptrdiff_t p)
{
    lcvm6(x, y, h, r, n, p);
}
void asmbridge_cnvm4(ptrdiff_t n, ptrdiff_t p, const double* x, const double* h, double* r) { lcvm4(n, p, x, h, r); }
void asmbridge_cnvmp(ptrdiff_t n, ptrdiff_t m, const double* x, const double* h, double* r) { lcvmp(n, m, x, h, r); }
void asmbridge_maacf(ptrdiff_t n, const float* a, const float* b, float* sum) { lmacf(n, a, b, sum); }
// Here n counts doubles, but in asmbridge_maacf it counts complex values: n = 512 covers 512
// doubles here, and 1024 floats there.
void asmbridge_maaca(ptrdiff_t n, const double* a, const double* b, double* sum) { lmaca(n, a, b, sum); }
void asmbridge_mixr1(ptrdiff_t n, double** a, double** b, double gain) { lmxr1(n, a, b, gain); }
void asmbridge_mixr2(ptrdiff_t n, double** a, double** b, double** c, double** d, double gain)
{
    lmxr2(n, a, b, c, d, gain);
}
void asmbridge_mixr3(ptrdiff_t n, double** a, double** b, double** c, double** d, double ca, double cb,
                     double db, double da)
{
    // The gains are ordered c to a, c to b, d to b, d to a. The last pair is thus in the reverse
    // order of the first.
    lmxr3(n, a, b, c, d, ca, cb, db, da);
}
void asmbridge_mixr4(ptrdiff_t n, double* y, double share, const double* a, double ga, const double* b, double gb)
{
    lmxr4(n, y, share, a, ga, b, gb);
}
void asmbridge_mkefo(ptrdiff_t length, ptrdiff_t n, double* a, double* b, const double* gains)
{
    lmkfo(length, n, a, b, gains);
}
void asmbridge_kllad(ptrdiff_t n, double** values) { lklad(n, values); }

// Leaves the counter untouched, so null is fine here, unlike in the atomic ininc of
// SimdFunctions.cpp.
int asmbridge_ininc(int*) { return 0; }
int asmbridge_indec(int*) { return 0; }
// clang-format on
