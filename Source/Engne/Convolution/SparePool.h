#pragma once

#include "CorePool.h"
#include "CoreSmph.h"
#include "CoreSptr.h"

#include <atomic>
#include <vector>

// Memory that an H section needs mainly while its response changes, which most responses never do. While the
// pool is at rest, the operating system has the memory. Getting the memory back takes a moment for each page,
// too much for the audio thread, so another thread does that: call use a while before you touch the memory.
class SparePool final : public CorePool {
public:
    explicit SparePool(CoreSptr<CorePool> pool);    // takes blocks of up to 4 KiB from `pool`
    ~SparePool() override;

    void* mallc(short units, long count, const char* tag, const CoreAnsx& requester = {}) override;
    void free_(void* block) override;

    void take();    // makes the memory ready before it returns; not for the audio thread
    bool isUsed() const { return used; }
    bool isReady() const { return ready; }    // returns whether the memory can be touched without delay

    // The audio thread may call use, rest and await.

    void use();     // asks for the memory, which becomes ready in a while
    void rest();    // gives back the memory, and loses its contents
    // Call this before you touch the memory: waits if the other thread is still giving back a piece of it.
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
    // Whether the thread is giving back a piece of memory. While the pool is used, the thread never begins
    // that.
    std::atomic<bool> givesBack = false;

    CoreSmph lock;    // guards `blocks`; the audio thread never takes it
    struct Block {
        char* memory;
        long size;
    };
    std::vector<Block> blocks;
};
