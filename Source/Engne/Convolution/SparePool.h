#pragma once

#include "CorePool.h"
#include "CoreSmph.h"
#include "CoreSptr.h"

#include <atomic>
#include <vector>

// Memory that a section only needs while its response changes, which most never do: at rest the system has
// it. To give it takes a moment for each page, too much for the audio thread. So that says when it begins and
// ends to use it, and a thread does the rest. Who begins leaves it a while before he touches the memory.
class SparePool final : public CorePool {
public:
    explicit SparePool(CoreSptr<CorePool> pool);    // gives small blocks, which aren't worth it
    ~SparePool() override;

    void* mallc(short units, long count, const char* tag, const CoreAnsx& requester = {}) override;
    void free_(void* block) override;

    void take();    // begins to use it, and has made it ready: not on the audio thread
    bool isUsed() const { return used; }
    bool isReady() const { return ready; }    // to be touched without a moment's delay

    // The audio thread's
    void use();     // in a while
    void rest();    // what is in it is lost
    // Before it is touched: the thread may have been interrupted while it gave something back, a while ago.
    void await() const { givesBack.wait(true); }

private:
    class Maker;
    void tend();
    void giveBack();

    const CoreSptr<CorePool> pool;
    const CoreSptr<Maker> maker;

    std::atomic<bool> used = false;
    std::atomic<bool> wasUsed = false;    // since the thread has given it back
    std::atomic<bool> ready = false;
    std::atomic<bool> givesBack = false;    // a piece, which is only begun while the pool isn't used

    CoreSmph lock;    // for what follows; the audio thread never takes it
    struct Block {
        char* memory;
        long size;
    };
    std::vector<Block> blocks;
};
