#pragma once

#include "CoreAnsx.h"
#include "Cudabridge.h"

// Finds and opens the GPU bridge, which stands beside the engine's other libraries. Everything on the GPU
// goes through its functions, which are there from a start that answered true until stop_.
class CoreCubr {
public:
    static constexpr int iCversionlength = 256;    // room for the bridge's texts
    static const char* const bCfilename[2];        // the first that opens is the bridge

    explicit CoreCubr(CoreAnsx folder = engineFolder()) : folder(std::move(folder)) {}
    ~CoreCubr() { stop_(); }
    CoreCubr(const CoreCubr&) = delete;
    CoreCubr& operator=(const CoreCubr&) = delete;

    bool start();              // looks for a bridge once; again only after one whose GPU driver was too old
    bool initd(int device);    // starts, and makes the device current once
    void stop_();              // closes the bridge: only while no GPU engine is planned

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
