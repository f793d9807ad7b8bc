#pragma once

#include "CoreDlls.h"

#include <map>

// Code modules that clients have run here. Any of them may use any module, by its number. Whoever calls it
// has checked the peer; the image's signature is checked here, against the keys of this server alone.
class CoreScmg {
public:
    explicit CoreScmg(const CoreAnsx& keys) : manager(std::make_shared<CoreDlmg>(keys)) {}

    int sdset(std::string_view image);    // its number, from 1 up; -1: refused
    bool sdust(int module);               // removes it
    bool sdcnn(int module, int entry);    // has it that entry?

    // Instances get a number, too: a handle that a client sends never becomes an address.
    int sdivs(int module);
    long sdin4(int module);
    void sdid4(int module, long instance);
    bool sdil4(int module, long instance, const int (&setup)[4], std::string_view bytes);
    bool sdip4(int module, long instance, const float* input, int inputs, float* output, int outputs);

private:
    struct Instance {
        int module;
        long handle;    // the module's own
    };
    CoreSptr<CoreDlls> module(int number);
    long handleOf(int module, long instance);    // 0: none

    const CoreSptr<CoreDlmg> manager;
    CoreSmph modulesLock;    // never held while a module's code runs
    std::map<int, CoreSptr<CoreDlls>> modules;
    std::map<long, Instance> instances;
    int nextModule = 1;
    long nextInstance = 1;
};
