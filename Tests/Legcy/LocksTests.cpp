/*
 * Checks the semaphore, reader-writer lock, event and worker thread with real threads competing
 * for them. The lock tests let workers count or change shared values under the lock and compare
 * the results after joining. The event test hands a turn back and forth between two threads, and
 * the worker test drives a loop through resume, terminate and wait.
 */
#include "CoreSmph.h"
#include "CoreSmwr.h"
#include "CoreTevn.h"
#include "CoreTthh.h"

#include <atomic>
#include <gtest/gtest.h>
#include <mutex>
#include <shared_mutex>
#include <thread>
#include <vector>

TEST(LockThreads, aLockCanBeReleasedByAnotherThread)
{
    CoreSmph lock;
    lock.locks();
    EXPECT_FALSE(lock.locka());
    EXPECT_FALSE(lock.locks(5));
    // Ownership is not tied to a thread: the worker returns the permit taken above, and the
    // bounded wait makes a lost release fail instead of hang.
    std::thread worker([&] { lock.relse(); });
    EXPECT_TRUE(lock.locks(5000));
    worker.join();
}

TEST(LockThreads, aLockWithoutPermitsAdmitsOneThreadPerRelease)
{
    CoreSmph gate(0);
    std::atomic<int> passed = 0;
    std::vector<std::thread> workers;
    for (int t = 0; t < 4; ++t)
        workers.emplace_back([&] {
            gate.locks();
            ++passed;
        });
    std::this_thread::sleep_for(std::chrono::milliseconds(5));    // gives all threads time to block
    EXPECT_EQ(passed, 0);
    for (int t = 0; t < 4; ++t)
        gate.relse();
    for (auto& worker : workers)
        worker.join();
    EXPECT_FALSE(gate.locka());
}

TEST(LockThreads, protectsAValueThatEightThreadsChange)
{
    CoreSmph lock;
    long sum = 0;
    std::vector<std::thread> threads;
    for (int t = 0; t < 8; ++t)
        threads.emplace_back([&] {
            for (int i = 0; i < 2000; ++i) {
                std::lock_guard hold(lock);
                ++sum;
            }
        });
    for (auto& thread : threads)
        thread.join();
    EXPECT_EQ(sum, 16000);
}

TEST(LockThreads, admitsAsManyThreadsAsItHasPermitsAndWakesEachWaitingOne)
{
    constexpr int permits = 3;
    CoreSmph lock(permits);
    std::atomic<int> inside = 0;
    std::atomic<bool> tooMany = false;
    std::vector<std::thread> threads;
    for (int t = 0; t < 8; ++t)
        threads.emplace_back([&] {
            for (int i = 0; i < 5000; ++i) {
                // Three rounds in four block without limit; the others pass 0 when i % 8 is 0 and
                // 1 when it is 4. A failed attempt skips the release, as it took no permit.
                if (i % 4 > 0)
                    lock.locks();
                else if (!lock.locks(i % 8 / 4))
                    continue;
                if (++inside > permits)
                    tooMany = true;
                if (i % 50 == 0)
                    std::this_thread::sleep_for(
                        std::chrono::microseconds(20));    // gives other threads time to block
                // Has to come before the release, or a newly admitted thread could count itself as
                // the fourth.
                --inside;
                lock.relse();
            }
        });
    for (auto& thread : threads)
        thread.join();
    EXPECT_FALSE(tooMany);
    // Takes the three permits and expects a fourth attempt to fail, so lost and surplus permits
    // both show.
    for (int i = 0; i <= permits; ++i)
        EXPECT_EQ(lock.locka(), i < permits);
}

TEST(LockThreads, aWriterExcludesAllOthersAndReadersShareTheLock)
{
    CoreSmwr lock;
    int value = 0;
    std::atomic<bool> torn = false;
    std::vector<std::thread> threads;
    for (int t = 0; t < 20; ++t)
        threads.emplace_back([&, writes = t % 5 == 0] {
            for (int i = 0; i < 300; ++i) {
                if (writes) {
                    std::unique_lock hold(lock);
                    // The value is odd only between these two steps, so a reader that sees an odd
                    // one has overlapped a writer.
                    ++value;
                    ++value;
                } else {
                    std::shared_lock hold(lock);
                    if (value % 2)
                        torn = true;
                }
            }
        });
    for (auto& thread : threads)
        thread.join();
    EXPECT_EQ(value, 4 * 300 * 2);
    EXPECT_FALSE(torn);
}

TEST(EventThreads, aSignalEndsOneWaitAndIsNeverMissed)
{
    CoreTevn event;
    EXPECT_EQ(event.WaitFor(1), 0);
    event.SetEvent();
    event.SetEvent();
    // Two signals without a wait between them count as one, so the second wait finds nothing.
    EXPECT_EQ(event.WaitFor(0), CoreTevn::iCwrsignaled);
    EXPECT_EQ(event.WaitFor(0), 0);
    event.SetEvent();
    event.ResetEvent();
    EXPECT_EQ(event.WaitFor(0), 0);

    CoreTevn answer;
    int turn = 0;
    std::thread player([&] {
        for (int i = 0; i < 5000; ++i) {
            ASSERT_TRUE(event.WaitFor(5000));
            ++turn;
            answer.SetEvent();
        }
    });
    // Waiting for the answer before the next signal keeps signals from merging, and lets the two
    // threads use the plain turn in alternation.
    for (int i = 0; i < 5000; ++i) {
        event.SetEvent();
        ASSERT_TRUE(answer.WaitFor(5000));
        ASSERT_EQ(turn, i + 1);
    }
    player.join();
}

namespace {

class Counter : public CoreTthh {
public:
    Counter() : CoreTthh(true) {}
    ~Counter() override
    {
        // The thread has to end while this object still exists, because Execute uses its members.
        Terminate();
        WaitFor();
    }
    std::atomic<int> rounds = 0;

private:
    void Execute() override
    {
        while (!terminated)
            ++rounds;
        exepr();    // has to work while another thread waits in `WaitFor`
    }
};

}

TEST(WorkerThreads, runsOnceResumedAndEndsOnceTerminated)
{
    Counter neverResumed;
    neverResumed.WaitFor();

    Counter counter;
    counter.Resume();
    counter.Resume();
    // Terminating before the first round could end the loop with no rounds counted.
    while (counter.rounds == 0)
        std::this_thread::yield();
    counter.Terminate();
    counter.WaitFor();
    const int rounds = counter.rounds;
    counter.WaitFor();
    EXPECT_EQ(counter.rounds, rounds);
    EXPECT_EQ(neverResumed.rounds, 0);
}
