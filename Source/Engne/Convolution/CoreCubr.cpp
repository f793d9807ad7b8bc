/*
 * Loads the GPU bridge at run time, so that the program also works on machines without it. `start`
 * opens the library, looks up its functions with `bind` and asks whether the first device is
 * usable; `initd` then initialises a device. `tried` and `library` remember the outcome, so
 * repeated calls are cheap. stop_ resets all of this, after which `start` can load the bridge
 * again.
 */
#include "CoreCubr.h"

#include "CoreLog_.h"
#include "SimdInterface.h"

#include <dlfcn.h>

// The order is the order of preference: `start` keeps the first file that opens.
const char* const CoreCubr::bCfilename[] = {"VoCuBr03.so", "VoCuBr01.so"};

// Returns the folder of the SIMD library, where the bridge is installed, too.
CoreAnsx CoreCubr::engineFolder()
{
    // dladdr finds the file that contains a given address, here that of a function in the SIMD
    // library.
    Dl_info found = {};
    if (!dladdr(reinterpret_cast<void*>(asmbridge_test), &found) || !found.dli_fname)
        return {};
    const std::string path = found.dli_fname;
    // The slash is kept, so "/a/b.so" gives "/a/". Without a slash, rfind returns npos, and npos +
    // 1 is 0, which gives an empty folder.
    return path.substr(0, path.rfind('/') + 1);
}

bool CoreCubr::start()
{
    // Later calls return the first outcome without searching for the files again.
    if (tried)
        return library;
    tried = true;
    // RTLD_NODELETE keeps the bridge in memory after it is closed. Otherwise the libraries that the bridge
    // uses would lose the data that they keep for their next use.
    for (const char* name : bCfilename)
        if (!library)
            library = dlopen((folder + name).c_str(), RTLD_LAZY | RTLD_LOCAL | RTLD_NODELETE);
    if (!library)
        return false;
    if (!bind()) {
        stop_();
        tried = true;    // don't try again: the next call would find the same unusable file
        return false;
    }

    char text[iCversionlength] = "";
    char* buffer = text;
    const bool usable = functions.cudav(0, &buffer);
    CoreLog_::debug(text, 0, 3);
    // stop_ also clears `tried`, so the next call loads the bridge and asks for the device anew.
    if (!usable) {
        stop_();
        return false;
    }
    functions.versn(&buffer);
    CoreLog_::debug(text, 0, 3);
    return true;
}

bool CoreCubr::initd(int device)
{
    if (!start())
        return false;
    // Only the first call after a start initialises a device; another device number has no effect
    // until stop_ is called.
    if (!deviceReady)
        functions.init_(device);
    return deviceReady = true;
}

void CoreCubr::stop_()
{
    // The function pointers lead into the library, so they are cleared before it is closed.
    functions = {};
    if (library)
        dlclose(library);
    library = nullptr;
    tried = deviceReady = false;
}

bool CoreCubr::bind()
{
    const auto find = [this](const char* name, auto& function) {
        // The type comes from the member of `functions`, and dlsym can't check it, so each member
        // must be declared exactly as the bridge defines the function.
        function = reinterpret_cast<std::remove_reference_t<decltype(function)>>(dlsym(library, name));
        return function != nullptr;
    };
    // The search ends at the first missing name. One missing function makes the whole bridge
    // unusable, and `start` then clears the pointers found so far through stop_.
    return find("cudabridge_devcs", functions.devcs) && find("cudabridge_init_", functions.init_) &&
           find("cudabridge_cudav", functions.cudav) && find("cudabridge_check", functions.check) &&
           find("cudabridge_versn", functions.versn) && find("cudabridge_mallc", functions.mallc) &&
           find("cudabridge_free_", functions.free_) && find("cudabridge_plan_", functions.plan_) &&
           find("cudabridge_despl", functions.despl) && find("cudabridge_exect", functions.exect) &&
           find("cudabridge_op32p", functions.op32p) && find("cudabridge_op32d", functions.op32d) &&
           find("cudabridge_op32c", functions.op32c) && find("cudabridge_opchp", functions.opchp) &&
           find("cudabridge_opchd", functions.opchd) && find("cudabridge_cnm15", functions.cnm15) &&
           find("cudabridge_cnm16", functions.cnm16) && find("cudabridge_af32p", functions.af32p) &&
           find("cudabridge_af32d", functions.af32d) && find("cudabridge_af32c", functions.af32c) &&
           find("cudabridge_afchp", functions.afchp) && find("cudabridge_afchd", functions.afchd) &&
           find("cudabridge_cnm17", functions.cnm17);
}
