#include "SparePool.h"

#include "CoreAnsx.h"
#include "CoreTevn.h"
#include "CoreTthh.h"

#include <algorithm>
#include <mutex>
#include <sys/mman.h>
#include <utility>
#include <vector>

namespace {

// Writes to each page, and changes nothing there: somebody may have been faster.
[[gnu::no_sanitize("thread")]] void makeReady(void* block, long size)
{
    constexpr long page = 4096;
    char* const bytes = static_cast<char*>(block);
    for (long at = 0; at < size; at += page)
        __atomic_fetch_or(bytes + at, 0, __ATOMIC_RELAXED);
}

}

// The one thread of the process. It ends with the last pool.
class SparePool::Maker : private CoreTthh {
public:
    static CoreSptr<Maker> shared()
    {
        static CoreSmph lock;
        static std::weak_ptr<Maker> running;
        const std::lock_guard hold(lock);
        CoreSptr<Maker> maker = running.lock();
        if (!maker)
            running = maker = std::make_shared<Maker>();
        return maker;
    }
    Maker() : CoreTthh(true) { Resume(); }
    ~Maker() override
    {
        Terminate();
        wake();
        WaitFor();
    }

    void add(SparePool& pool)
    {
        const std::lock_guard hold(lock);
        pools.push_back(&pool);
    }
    void remove(SparePool& pool)    // waits while it is being made ready
    {
        const std::lock_guard hold(lock);
        std::erase(pools, &pool);
    }
    void wake() { somebodyAsks.SetEvent(); }

private:
    static constexpr int iCwaitprecision = 1000;    // milliseconds

    void Execute() override
    {
        while (!terminated) {
            if (!somebodyAsks.WaitFor(iCwaitprecision))
                continue;
            const std::lock_guard hold(lock);
            for (SparePool* pool : pools)
                pool->makeIfAsked();
        }
    }

    CoreSmph lock;    // the audio thread never takes it
    std::vector<SparePool*> pools;
    CoreTevn somebodyAsks;
};

SparePool::SparePool(CoreSptr<CorePool> pool) : pool(std::move(pool)), maker(Maker::shared())
{
    maker->add(*this);
}

SparePool::~SparePool()
{
    maker->remove(*this);
}

void* SparePool::mallc(short units, long count, const char* tag, const CoreAnsx& requester)
{
    constexpr long smallBlock = 1 << 12;
    const long size = bytesOf(units, count);
    if (size <= smallBlock)
        return pool->mallc(units, count, tag, requester);

    void* block = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (block == MAP_FAILED)
        fail(size);
    madvise(block, size, MADV_NOHUGEPAGE);    // the system would give a huge page as a whole
    pool->tally(size);

    const std::lock_guard hold(lock);
    if (made)
        makeReady(block, size);
    blocks.push_back({block, size});
    spares = true;
    return block;
}

void SparePool::free_(void* block)
{
    const std::lock_guard hold(lock);
    const auto spare = std::ranges::find(blocks, block, &Block::memory);
    if (spare == blocks.end())
        return pool->free_(block);
    munmap(block, spare->size);
    pool->tally(-spare->size);
    blocks.erase(spare);
}

void SparePool::giveBack(void* block)
{
    const std::lock_guard hold(lock);
    const auto spare = std::ranges::find(blocks, block, &Block::memory);
    if (spare != blocks.end())
        madvise(block, spare->size, MADV_DONTNEED);
}

bool SparePool::isUnused()
{
    const std::lock_guard hold(lock);
    return spares && !asked && !made;
}

void SparePool::take()
{
    framesLeft = 0;
    asked = true;
    makeIfAsked();
}

void SparePool::ask(long frames)
{
    if (asked.exchange(true))
        return;
    framesLeft = frames;
    maker->wake();
}

void SparePool::passed(long frames)
{
    framesLeft = std::max(framesLeft - frames, 0L);
}

void SparePool::makeIfAsked()
{
    const std::lock_guard hold(lock);
    if (!asked || std::exchange(made, true))
        return;
    for (const auto& [block, size] : blocks)
        makeReady(block, size);
}
