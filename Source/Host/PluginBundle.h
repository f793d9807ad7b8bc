#pragma once

#include "PluginInterface.h"

#include <filesystem>

// What a plug-in of ours offers beside the effect itself: an engine without a host's window, driven by a
// handle and numbered properties with two context numbers.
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

// A plug-in's bundle, loaded into this process as long as this lives.
class PluginBundle {
public:
    explicit PluginBundle(const std::filesystem::path& bundle);    // throws a std::runtime_error
    ~PluginBundle();
    PluginBundle(const PluginBundle&) = delete;
    PluginBundle& operator=(const PluginBundle&) = delete;

    AEffect* create(HostCallback host) const;    // null when the plug-in makes none

    EngineCalls calls;
    const int* openingFailed;    // 1 once an instance could not open

private:
    template <class Function>
    void find(Function*& function, const char* name);

    void* library;
    AEffect* (*main)(HostCallback);
};
