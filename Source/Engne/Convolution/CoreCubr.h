#pragma once

#include "CoreAnsx.h"
#include "Cudabridge.h"

// Loads the GPU bridge, a shared library in the same folder as the engine's other libraries. All work on the
// GPU goes through the bridge's functions: call them with `->`, but only after `start` has returned true, and
// before stop_.
class CoreCubr {
public:
    static constexpr int iCversionlength = 256;    // size of buffers for texts from the bridge, in bytes
    static const char* const bCfilename[2];        // file names of the bridge, tried in this order

    explicit CoreCubr(CoreAnsx folder = engineFolder()) : folder(std::move(folder)) {}
    ~CoreCubr() { stop_(); }
    CoreCubr(const CoreCubr&) = delete;
    CoreCubr& operator=(const CoreCubr&) = delete;

    // Loads the bridge on the first call, and returns whether the bridge can be used. Later calls try again
    // only if the GPU's driver or runtime was too old.
    bool start();
    bool initd(int device);    // calls `start`; the first successful call also selects the GPU `device`
    void stop_();              // closes the bridge; only allowed while no GPU algorithm has a kernel

    struct Functions {
        decltype(&cudabridge_devcs) devcs;
        decltype(&cudabridge_init_) init_;
        decltype(&cudabridge_cudav) cudav;
        decltype(&cudabridge_check) check;
        decltype(&cudabridge_versn) versn;
        decltype(&cudabridge_mallc) mallc;
        decltype(&cudabridge_free_) free_;
        decltype(&cudabridge_plan_) plan_;
        decltype(&cudabridge_despl) despl;
        decltype(&cudabridge_exect) exect;
        decltype(&cudabridge_op32p) op32p;
        decltype(&cudabridge_op32d) op32d;
        decltype(&cudabridge_op32c) op32c;
        decltype(&cudabridge_opchp) opchp;
        decltype(&cudabridge_opchd) opchd;
        decltype(&cudabridge_cnm15) cnm15;
        decltype(&cudabridge_cnm16) cnm16;
        decltype(&cudabridge_af32p) af32p;
        decltype(&cudabridge_af32d) af32d;
        decltype(&cudabridge_af32c) af32c;
        decltype(&cudabridge_afchp) afchp;
        decltype(&cudabridge_afchd) afchd;
        decltype(&cudabridge_cnm17) cnm17;
    };
    const Functions* operator->() const { return &functions; }

private:
    static CoreAnsx engineFolder();
    bool bind();

    CoreAnsx folder;
    void* library = nullptr;
    Functions functions = {};
    bool tried = false;
    bool deviceReady = false;
};
