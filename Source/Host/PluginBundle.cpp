#include "PluginBundle.h"

#include <dlfcn.h>
#include <stdexcept>

PluginBundle::PluginBundle(const std::filesystem::path& bundle)
{
    // Take any .so file: if users rename the bundle, that file keeps its old name. Only the GPU bridge,
    // VoCuBr03.so, may lie beside it.
    std::filesystem::path code = bundle;
    for (const auto& file : std::filesystem::directory_iterator(bundle / "Contents/x86_64-linux"))
        if (file.path().extension() == ".so" && !file.path().stem().string().starts_with("VoCuBr"))
            code = file.path();
    library = dlopen(code.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!library)
        throw std::runtime_error(dlerror());

    find(main, "VSTPluginMain");
    find(openingFailed, "_oome");
    find(calls.newv4, "V4_newv4");
    find(calls.delte, "V4_delte");
    find(calls.prcss, "V4_prcss");
    find(calls.getbb, "V4_getbb");
    find(calls.setbb, "V4_setbb");
    find(calls.getbs, "V4_getbs");
    find(calls.setbs, "V4_setbs");
    find(calls.getbi, "V4_getbi");
    find(calls.setbi, "V4_setbi");
    find(calls.getbd, "V4_getbd");
    find(calls.setbd, "V4_setbd");
    find(calls.getbl, "V4_getbl");
    find(calls.setbl, "V4_setbl");
    find(calls.getbh, "V4_getbh");
    find(calls.setbh, "V4_setbh");
    find(calls.setbv, "V4_setbv");
    find(calls.getbp, "V4_getbp");
}

PluginBundle::~PluginBundle()
{
    dlclose(library);
}

template <class Function>
void PluginBundle::find(Function*& function, const char* name)
{
    function = reinterpret_cast<Function*>(dlsym(library, name));
    if (!function)
        throw std::runtime_error(std::string("the plug-in has no ") + name);
}

AEffect* PluginBundle::create(HostCallback host) const
{
    return main(host);
}
