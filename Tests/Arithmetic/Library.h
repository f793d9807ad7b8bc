#pragma once

#include <dlfcn.h>
#include <filesystem>
#include <memory>
#include <string>
#include <vector>

// A library that is opened by its path, independent of the library that the test is linked with.
class Library {
public:
    explicit Library(const std::filesystem::path& path)
        : handle(dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL), dlclose)
    {
    }
    explicit operator bool() const { return handle != nullptr; }

    // The address of a function. It converts to the function type that it is assigned to.
    struct Address {
        template <typename Function>
        operator Function*() const
        {
            return reinterpret_cast<Function*>(place);
        }
        void* place;
    };
    Address operator[](const char* name) const { return {dlsym(handle.get(), name)}; }

    // Returns the folder of the library that a linked function comes from. All other libraries are in this
    // folder, too.
    static std::filesystem::path folderOf(void* function)
    {
        Dl_info library{};
        dladdr(function, &library);
        return std::filesystem::path(library.dli_fname).parent_path();
    }

    // Returns the builds that this CPU can run, by the ends of their names.
    static std::vector<std::string> builds()
    {
        std::vector<std::string> names{"m7"};
        if (__builtin_cpu_supports("sse4.1"))
            names.push_back("y8");
        if (__builtin_cpu_supports("avx"))
            names.push_back("e9");
        if (__builtin_cpu_supports("avx2") && __builtin_cpu_supports("fma"))
            names.push_back("l9");
        if (__builtin_cpu_supports("avx512vl") && __builtin_cpu_supports("avx512dq"))
            names.push_back("k0");
        return names;
    }

private:
    std::unique_ptr<void, int (*)(void*)> handle;
};
