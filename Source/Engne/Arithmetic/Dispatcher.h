#pragma once

#include "CoreAnsx.h"

#include <atomic>
#include <mutex>
#include <vector>

// A shared library, opened at run time to look up its functions.
class CoreDls_ {
public:
    CoreDls_() = default;
    ~CoreDls_() { close(); }
    CoreDls_(const CoreDls_&) = delete;
    CoreDls_& operator=(const CoreDls_&) = delete;

    bool open_(CoreAnsx path);    // closes the current library and opens another; returns false on failure
    void close();
    bool isopn() const { return handle != nullptr; }
    void* getpa(CoreAnsx name) const;    // returns the address of a function, or null

private:
    void* handle = nullptr;
};

// Classes of CPUs, by their instruction sets. A dispatcher's table names the build for each class.
enum CpuClass { Generic, Sse2, Sse3, Ssse3, Sse41, Sse42, Avx, Avx2, Avx512, CpuClassCount };
CpuClass cpuClass();

// A function that a dispatcher looks up in the loaded build (see Entry).
class Binding {
public:
    virtual void bind(const CoreDls_& build) = 0;

protected:
    ~Binding() = default;
};

// Loads the build for this CPU, from the folder of the dispatcher's own library. Looks up the functions of
// all bindings.
class Dispatcher {
public:
    Dispatcher(const char* const (&builds)[CpuClassCount]) : builds(builds) {}

    void add(Binding& binding) { bindings.push_back(&binding); }
    bool aid__();    // loads the build if necessary; returns false on failure

private:
    const char* const (&builds)[CpuClassCount];
    std::vector<Binding*> bindings;
    std::mutex cVmutexthreadsafe;
    CoreDls_ cVlibrarymanager;    // the loaded build
};

template <typename Function>
class Entry;

// Calls the function `name` of the loaded build, or `plain` if there is no such function.
template <typename Result, typename... Arguments>
class Entry<Result(Arguments...)> final : public Binding {
public:
    using Function = Result(Arguments...);

    Entry(Dispatcher& dispatcher, const char* name, Function* plain) : name(name), bound(plain)
    {
        dispatcher.add(*this);
    }

    Result operator()(Arguments... arguments) const { return bound.load()(arguments...); }

    void bind(const CoreDls_& build) override
    {
        if (void* found = build.getpa(name))
            bound = reinterpret_cast<Function*>(found);
    }

private:
    const char* const name;
    std::atomic<Function*> bound;
};
