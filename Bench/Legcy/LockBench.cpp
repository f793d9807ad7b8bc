#include "CoreSmph.h"
#include "Ratio.h"

#include <latch>
#include <mutex>
#include <thread>
#include <vector>

// Compares our lock, CoreSmph, to std::mutex.

namespace {

template <class Lock>
void uncontended()
{
    static Lock lock;
    for (int i = 0; i < 100000; ++i) {
        std::lock_guard hold(lock);
        benchmark::ClobberMemory();
    }
}

// Eight threads take the same lock, 200,000 times each. When the first thread has finished, `slowestShare` is
// set to the progress of the slowest one, 0 to 1.
template <class Lock>
void contended(double& slowestShare)
{
    constexpr int threadCount = 8;
    constexpr int rounds = 200'000;
    Lock lock;
    long done[threadCount] = {};
    bool finished = false;
    std::latch start(threadCount);
    std::vector<std::thread> threads;
    for (int t = 0; t < threadCount; ++t)
        threads.emplace_back([&, t] {
            start.arrive_and_wait();
            for (int i = 0; i < rounds; ++i) {
                std::lock_guard hold(lock);
                if (++done[t] == rounds && !finished) {
                    finished = true;
                    slowestShare = static_cast<double>(*std::min_element(done, done + threadCount)) / rounds;
                }
            }
        });
    for (auto& thread : threads)
        thread.join();
}

void LockUncontended(benchmark::State& state)
{
    // The second thread makes the comparison fair: in a process with a single thread, the C library's mutex
    // would skip its atomic operations.
    CoreSmph ended(0);
    std::thread other([&] { ended.locks(); });
    reportRatio(state, uncontended<CoreSmph>, uncontended<std::mutex>);
    ended.relse();
    other.join();
}

void LockContendedByEight(benchmark::State& state)
{
    double slowestShare = 1;
    double ignored = 1;
    reportRatio(
        state, [&] { contended<CoreSmph>(slowestShare); }, [&] { contended<std::mutex>(ignored); });
    state.counters["slowest_thread"] = slowestShare;
    state.counters["slowest_of_mutex"] = ignored;
}

}

BENCHMARK(LockUncontended);
BENCHMARK(LockContendedByEight)->Iterations(5);
