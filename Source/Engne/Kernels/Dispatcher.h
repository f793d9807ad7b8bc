#pragma once

#include "CoreAnsx.h"

#include <atomic>
#include <mutex>
#include <vector>

// A kernel library that was opened for its functions.
class CoreDls_ {
public:
    CoreDls_() = default;
    ~CoreDls_() { close(); }
    CoreDls_(const CoreDls_&) = delete;
    CoreDls_& operator=(const CoreDls_&) = delete;

    bool open_(CoreAnsx path);    // closes the one before
    void close();
    bool isopn() const { return handle != nullptr; }
    void* getpa(CoreAnsx name) const;    // a function's address: null when there is none

private:
    void* handle = nullptr;
};

// Classes of CPUs, as the tables of builds are indexed.
enum CpuClass { Generic, Sse2, Sse3, Ssse3, Sse41, Sse42, Avx, Avx2, Avx512, CpuClassCount };
CpuClass cpuClass();

// One function of an interface: the loaded build's, and until then the plain one that it was made with.
class Binding {
public:
    virtual void bind(const CoreDls_& build) = 0;

protected:
    ~Binding() = default;
};

// Finds the build for this CPU beside the library that it is part of, and binds its functions.
class Dispatcher {
public:
    Dispatcher(const char* const (&builds)[CpuClassCount]) : builds(builds) {}

    void add(Binding& binding) { bindings.push_back(&binding); }
    bool aid__();    // loads the build if that has not been done; false when it cannot be

private:
    const char* const (&builds)[CpuClassCount];
    std::vector<Binding*> bindings;
    std::mutex cVmutexthreadsafe;
    CoreDls_ cVlibrarymanager;    // the loaded build
};

template <typename Function>
class Entry;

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
