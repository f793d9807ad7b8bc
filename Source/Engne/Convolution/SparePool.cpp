#include "SparePool.h"

#include "CoreAnsx.h"
#include "CoreTevn.h"
#include "CoreTthh.h"

#include <algorithm>
#include <mutex>
#include <sys/mman.h>

namespace {

// Writes to each page, so that the system provides memory for it. The write doesn't change the contents, as
// another thread may already use the page. As it is volatile, no compiler leaves it out.
[[gnu::no_sanitize_thread]] void makeReady(volatile char* bytes, long size)
{
    constexpr long page = 4096;
    for (long at = 0; at < size; at += page)
        __atomic_fetch_or(bytes + at, 0, __ATOMIC_RELAXED);
}

}

// The thread that prepares and releases the memory of all pools in the process. The thread ends with the last
// pool.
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
    void remove(SparePool& pool)    // waits while the thread works on any pool
    {
        const std::lock_guard hold(lock);
        std::erase(pools, &pool);
    }
    void wake() { workWaits.SetEvent(); }

private:
    static constexpr int iCwaitprecision = 1000;    // timeout of each wait, in milliseconds

    void Execute() override
    {
        while (!terminated) {
            if (!workWaits.WaitFor(iCwaitprecision))
                continue;
            const std::lock_guard hold(lock);
            for (SparePool* pool : pools)
                pool->tend();
        }
    }

    CoreSmph lock;    // never taken by the audio thread
    std::vector<SparePool*> pools;
    CoreTevn workWaits;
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
    madvise(block, size, MADV_NOHUGEPAGE);    // in a huge page, one used byte needs memory for the whole page
    pool->tally(size);

    const std::lock_guard hold(lock);
    blocks.push_back({static_cast<char*>(block), size});
    if (ready)
        makeReady(blocks.back().memory, size);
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

void SparePool::take()
{
    used = true;
    await();
    tend();
}

void SparePool::use()
{
    if (!used.exchange(true))
        maker->wake();
}

void SparePool::rest()
{
    if (!used.exchange(false))
        return;
    mustGiveBack = true;
    maker->wake();
}

void SparePool::tend()
{
    const std::lock_guard hold(lock);
    if (!used && mustGiveBack.exchange(false))
        giveBack();
    if (used && !ready) {
        for (const auto& [memory, size] : blocks)
            makeReady(memory, size);
        ready = true;
    }
}

void SparePool::giveBack()
{
    constexpr long bytesAtOnce = 1 << 20;
    ready = false;
    for (const auto& [memory, size] : blocks)
        for (long at = 0; at < size && !used; at += bytesAtOnce) {
            givesBack = true;
            if (!used)
                madvise(memory + at, std::min(bytesAtOnce, size - at), MADV_DONTNEED);
            givesBack = false;
            givesBack.notify_all();
        }
}
