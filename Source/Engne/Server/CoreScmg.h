#pragma once

#include "CoreDlls.h"

#include <map>

// Code modules that the server runs for clients. The caller must check whether a client may use modules.
// Allowed clients can use any module, by its number. sdset checks the signature of a new module against the
// keys of this server.
class CoreScmg {
public:
    explicit CoreScmg(const CoreAnsx& keys) : manager(std::make_shared<CoreDlmg>(keys)) {}

    int sdset(std::string_view image);    // adds a module; returns its number, or -1 if it was refused
    bool sdust(int module);               // removes a module
    bool sdcnn(int module, int entry);    // makes an entry point callable; returns whether it exists
    int sdivs(int module);                // returns a module's version

    // Clients get a number for each instance, not its address, as a client could send a false address.
    long sdin4(int module);                   // makes an instance; returns its number, or 0
    void sdid4(int module, long instance);    // deletes an instance
    // Loads a model into an instance.
    bool sdil4(int module, long instance, const int (&setup)[4], std::string_view bytes);
    // Has an instance predict `outputs` values from `inputs` values.
    bool sdip4(int module, long instance, const float* input, int inputs, float* output, int outputs);

private:
    struct Instance {
        int module;
        long handle;    // handle by which the module knows the instance
    };
    CoreSptr<CoreDlls> module(int number);
    long handleOf(int module, long instance);    // returns 0 if there is no such instance

    const CoreSptr<CoreDlmg> manager;
    CoreSmph modulesLock;    // never held while a module's code runs
    std::map<int, CoreSptr<CoreDlls>> modules;
    std::map<long, Instance> instances;
    int nextModule = 1;
    long nextInstance = 1;
};
