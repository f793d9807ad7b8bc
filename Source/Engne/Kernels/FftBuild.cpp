// A build's own entries: the kernels as they were compiled for its instruction set.
#include "FftKernels.h"

int archbridge_test()
{
    return 1;
}

void* aml8u(int bytes)
{
    return kernels::aml8u(bytes);
}
void afr8u(void* memory)
{
    kernels::afr8u(memory);
}
void astnt(int threads)
{
    kernels::astnt(threads);
}
void agtnt(int* threads)
{
    kernels::agtnt(threads);
}
void asftz(int mode)
{
    kernels::asftz(mode);
}
void asdaz(int mode)
{
    kernels::asdaz(mode);
}

void afir_(RealFft** spec, int order, int scaling, int quiet)
{
    kernels::afir_(spec, order, scaling, quiet);
}
void afgr_(const RealFft* spec, int* workBytes)
{
    kernels::afgr_(spec, workBytes);
}
void affri(double* data, RealFft* spec, void* work)
{
    kernels::affri(data, spec, work);
}
void afrri(double* data, RealFft* spec, void* work)
{
    kernels::afrri(data, spec, work);
}
void afrsi(ARCH_TYPE64FC* spectrum, RealFft* spec, void* work)
{
    kernels::afrsi(spectrum, spec, work);
}
void affr_(RealFft* spec)
{
    kernels::affr_(spec);
}

void afic_(ComplexFft** spec, int order, int scaling, int quiet)
{
    kernels::afic_(spec, order, scaling, quiet);
}
void afgc_(const ComplexFft* spec, int* workBytes)
{
    kernels::afgc_(spec, workBytes);
}
void affci(ARCH_TYPE64FC* data, ComplexFft* spec, void* work)
{
    kernels::affci(data, spec, work);
}
void afrci(ARCH_TYPE64FC* data, ComplexFft* spec, void* work)
{
    kernels::afrci(data, spec, work);
}
void affc_(ComplexFft* spec)
{
    kernels::affc_(spec);
}

void ahir_(Hilbert** spec, int samples, int option)
{
    kernels::ahir_(spec, samples, option);
}
void ahxr_(const float* samples, ARCH_TYPE32FC* analytic, Hilbert* spec)
{
    kernels::ahxr_(samples, analytic, spec);
}
void ahfr_(Hilbert* spec)
{
    kernels::ahfr_(spec);
}

void acpfc(const double* packed, ARCH_TYPE64FC* full, int count)
{
    kernels::acpfc(packed, full, count);
}
void ampfi(const double* a, double* b, int count)
{
    kernels::ampfi(a, b, count);
}
void ampf_(const double* a, const double* b, double* r, int count)
{
    kernels::ampf_(a, b, r, count);
}
void amfci(const ARCH_TYPE64FC* a, ARCH_TYPE64FC* b, int count)
{
    kernels::amfci(a, b, count);
}
void aafi_(const double* source, double* sum, int count)
{
    kernels::aafi_(source, sum, count);
}

void ecpfc() {}
void empf_() {}
void eafi_() {}
void empfi() {}
void emfci() {}
