#pragma once

#include "CoreDll_.h"
#include "CoreSmph.h"
#include "CoreSptr.h"
#include "ModuleKeys.h"
#include "ServerLink.h"

#include <array>
#include <atomic>
#include <memory>

// Says where code modules run: on the server of `link`, or else in this process if one of `keys` has
// signed them.
class CoreDlmg {
public:
    // `keys` is the text of MODULEKEYS in the setup: the public keys of trusted makers.
    explicit CoreDlmg(const CoreAnsx& keys = {}, CoreSptr<ServerLink> link = {})
        : keys(keys), link(std::move(link))
    {
    }
    const ModuleKeys keys;
    const CoreSptr<ServerLink> link;
};

// A code module of the neural runtime. It runs on the server, or in this process if there is no link or if
// the server refuses the module. Modules from archives or peers may be harmful, so this process only runs
// those that a key of the CoreDlmg has signed.
class CoreDlls {
public:
    enum Entry {
        newInstance = 7,
        deleteInstance = 8,
        version = 9,
        loadModel = 10,
        predict = 11,
        entryCount = 12
    };

    CoreDlls(const char* image, int size, const CoreSptr<CoreDlmg>& manager = {});
    ~CoreDlls();
    CoreDlls(const CoreDlls&) = delete;
    CoreDlls& operator=(const CoreDlls&) = delete;

    bool getpd(int entry);           // looks up an entry; returns whether it exists
    void* getps(int entry) const;    // returns an entry's address in this process, or null

    // Each of these operations calls one entry of the module. It returns 0 on failure, or if getpd hasn't
    // found the entry. Calls in this process may run in parallel; calls to the server take turns.
    long newi4();
    void deli4(long instance);
    int versn();
    int loai4(long instance, const int (&setup)[4], const char* bytes, int size);
    int prdi4(long instance, const float* input, int inputs, float* output, int outputs);

private:
    bool isRemote(int entry) const { return remote >= 0 && !addresses[entry]; }
    void linkHere();
    template <class Function>
    Function* entryAs(Entry entry) const
    {
        return reinterpret_cast<Function*>(addresses[entry].load());
    }

    const std::string image;    // kept to link the module in this process later
    const CoreSptr<CoreDlmg> manager;
    int remote = -1;    // the module's number on the server; -1: none
    std::unique_ptr<CoreDll_> local;
    std::array<std::atomic<void*>, entryCount> addresses{};
    CoreSmph lock;    // held to look up an entry, and to call the server
};
