#pragma once

#include "CorePool.h"
#include "CoreSmph.h"
#include "CoreSptr.h"

#include <atomic>
#include <vector>

// Memory that an H section needs mainly while its response changes. At other times, the operating system can
// have this memory. Getting it back takes too long for the audio thread, so another thread does that: call
// `use` some time before you access the memory.
class SparePool final : public CorePool {
public:
    explicit SparePool(CoreSptr<CorePool> pool);    // blocks above 4 KiB come from the system, not `pool`
    ~SparePool() override;

    void* mallc(short units, long count, const char* tag, const CoreAnsx& requester = {}) override;
    void free_(void* block) override;

    void take();    // gets the memory ready during the call; not for the audio thread
    bool isUsed() const { return used; }
    bool isReady() const { return ready; }    // returns whether the memory can be used without delay

    // The audio thread may call `use`, `rest` and `await`.

    void use();     // requests the memory; isReady() returns true some time later
    void rest();    // releases the memory, and loses its contents
    // Call this before you access the memory: waits if the other thread is still releasing a part of it.
    void await() const { givesBack.wait(true); }

private:
    class Maker;
    void tend();
    void giveBack();

    const CoreSptr<CorePool> pool;
    const CoreSptr<Maker> maker;

    std::atomic<bool> used = false;
    std::atomic<bool> mustGiveBack = false;
    std::atomic<bool> ready = false;
    // Whether the thread is releasing a part of the memory; `await` waits until this is false.
    std::atomic<bool> givesBack = false;

    CoreSmph lock;    // guards `blocks`; the audio thread never takes it
    struct Block {
        char* memory;
        long size;
    };
    std::vector<Block> blocks;
};
