#pragma once

#include "PluginInterface.h"

#include <filesystem>

// The C functions that our plug-ins export, to run an engine without a host: newv4 makes a handle, prcss
// processes sound, and the functions with get and set read and write properties (see Properties.h). `a` and
// `b` are a property's index and subindex.
struct EngineCalls {
    void (*newv4)(void** handle, const char* folder, const char* setupName, int rate,
                  bool (*notification)(void* context, short code), void* context);
    void (*delte)(void* handle);
    void (*prcss)(void* handle, double** inputs, double** outputs, int frames);
    void (*getbb)(void* handle, bool* value, int id, int a, int b);
    void (*setbb)(void* handle, bool value, int id, int a, int b);
    void (*getbs)(void* handle, char* text, int id, int a, int b);
    void (*setbs)(void* handle, const char* value, int id, int a, int b);
    void (*getbi)(void* handle, int* value, int id, int a, int b);
    void (*setbi)(void* handle, int value, int id, int a, int b);
    void (*getbd)(void* handle, double* value, int id, int a, int b);
    void (*setbd)(void* handle, double value, int id, int a, int b);
    void (*getbl)(void* handle, long* value, int id, int a, int b);
    void (*setbl)(void* handle, long value, int id, int a, int b);
    void (*getbh)(void* handle, short* value, int id, int a, int b);
    void (*setbh)(void* handle, short value, int id, int a, int b);
    void (*setbv)(void* handle, int id, int a, int b);
    void (*getbp)(void* handle, void** value, int id, int a, int b);
};

// Loads a plug-in's bundle into this process for as long as the object exists.
class PluginBundle {
public:
    explicit PluginBundle(const std::filesystem::path& bundle);    // throws a std::runtime_error on failure
    ~PluginBundle();
    PluginBundle(const PluginBundle&) = delete;
    PluginBundle& operator=(const PluginBundle&) = delete;

    AEffect* create(HostCallback host) const;    // returns null if the plug-in creates no effect

    EngineCalls calls;
    const int* openingFailed;    // 1 after an instance has failed to open

private:
    template <class Function>
    void find(Function*& function, const char* name);

    void* library;
    AEffect* (*main)(HostCallback);
};
