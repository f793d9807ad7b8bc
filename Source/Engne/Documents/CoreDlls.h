#pragma once

#include "CoreDll_.h"
#include "CoreSmph.h"
#include "CoreSptr.h"
#include "ModuleKeys.h"
#include "ServerLink.h"

#include <array>
#include <atomic>
#include <memory>

// Says where code modules run, on the server that it has a link to or in this process, and whose may run
// here.
class CoreDlmg {
public:
    explicit CoreDlmg(const CoreAnsx& keys = {},
                      CoreSptr<ServerLink> link = {})    // keys: what MODULEKEYS says
        : keys(keys), link(std::move(link))
    {
    }
    const ModuleKeys keys;
    const CoreSptr<ServerLink> link;
};

// One code module of the neural runtime, linked here or on the server. A server that refuses the image has it
// run here. Code comes as data, from an archive or a peer: without a manager that knows who has signed it,
// none of it runs here.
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

    bool getpd(int entry);           // looks it up: is it there?
    void* getps(int entry) const;    // the address that was found here

    // Each calls an entry that getpd has found, and answers 0 for any other. Calls here run side by side.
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

    const std::string image;    // kept for a later local link
    const CoreSptr<CoreDlmg> manager;
    int remote = -1;    // the server's number for it
    std::unique_ptr<CoreDll_> local;
    std::array<std::atomic<void*>, entryCount> addresses{};
    CoreSmph lock;    // for looking up entries, and for calls to the server
};
