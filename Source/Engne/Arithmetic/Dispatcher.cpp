#include "Dispatcher.h"

#include <dlfcn.h>
#include <filesystem>

bool CoreDls_::open_(CoreAnsx path)
{
    close();
    handle = dlopen(path.c_str(), RTLD_LAZY | RTLD_LOCAL);
    return isopn();
}

void CoreDls_::close()
{
    if (isopn())
        dlclose(handle);
    handle = nullptr;
}

void* CoreDls_::getpa(CoreAnsx name) const
{
    return isopn() ? dlsym(handle, name.c_str()) : nullptr;
}

// __builtin_cpu_supports also checks that the operating system saves the wide registers. The builds for AVX2
// and above also use FMA, so a CPU without FMA is of class Avx at best.
CpuClass cpuClass()
{
    __builtin_cpu_init();
    const bool avx512 = __builtin_cpu_supports("avx512f") && __builtin_cpu_supports("avx512cd") &&
                        __builtin_cpu_supports("avx512bw") && __builtin_cpu_supports("avx512dq") &&
                        __builtin_cpu_supports("avx512vl");
    const bool fma = __builtin_cpu_supports("fma");

    if (avx512 && fma)
        return Avx512;
    if (__builtin_cpu_supports("avx2") && fma)
        return Avx2;
    if (__builtin_cpu_supports("avx"))
        return Avx;
    if (__builtin_cpu_supports("sse4.2"))
        return Sse42;
    if (__builtin_cpu_supports("sse4.1"))
        return Sse41;
    if (__builtin_cpu_supports("ssse3"))
        return Ssse3;
    return __builtin_cpu_supports("sse3") ? Sse3 : Sse2;
}

namespace {

// Returns the folder of the library that contains this code. Looked up only once, as a relative path is wrong
// after the working directory has changed.
CoreAnsx ownFolder()
{
    static const std::string folder = [] {
        Dl_info library{};
        dladdr(reinterpret_cast<void*>(&ownFolder), &library);
        return std::filesystem::absolute(library.dli_fname).parent_path().string() + "/";
    }();
    return folder;
}
}

bool Dispatcher::aid__()
{
    std::lock_guard lock(cVmutexthreadsafe);
    if (cVlibrarymanager.isopn())
        return true;
    if (!cVlibrarymanager.open_(ownFolder() + builds[cpuClass()] + ".kernel"))
        return false;
    for (Binding* binding : bindings)
        binding->bind(cVlibrarymanager);
    return true;
}
