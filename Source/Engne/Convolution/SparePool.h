#pragma once

#include "CorePool.h"
#include "CoreSmph.h"
#include "CoreSptr.h"

#include <atomic>
#include <vector>

// Memory that a section only needs once its response changes, which most never do: the system gives none of
// it before. To give it takes a moment for each page, too much for the audio thread. So that asks, and only
// uses the memory a while later, when a thread has made it ready.
//
// The while is counted in frames that play. However late the thread may be, the same session always sounds
// the same.
class SparePool final : public CorePool {
public:
    explicit SparePool(CoreSptr<CorePool> pool);    // gives small blocks, which aren't worth a wait
    ~SparePool() override;

    void* mallc(short units, long count, const char* tag, const CoreAnsx& requester = {}) override;
    void free_(void* block) override;

    void giveBack(void* block);          // its contents are lost: it is zero again
    bool isUnused();                     // nobody has ever asked for it
    void take();                         // without a while, where nothing plays
    void restart() { asked = false; }    // whoever asks next waits as if he were the first

    // The audio thread's
    void ask(long frames);       // to use it so much later
    void passed(long frames);    // so many have been played
    bool isReady() const { return !spares || (asked && framesLeft <= 0); }

private:
    class Maker;
    void makeIfAsked();

    const CoreSptr<CorePool> pool;
    const CoreSptr<Maker> maker;

    CoreSmph lock;    // for the blocks; the audio thread never takes it
    struct Block {
        void* memory;
        long size;
    };
    std::vector<Block> blocks;
    std::atomic<bool> spares = false, asked = false;
    bool made = false;
    long framesLeft = 0;
};
