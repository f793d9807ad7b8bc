/*
 * Checks that reading a property respects the caller's buffer and that listeners hear changes in
 * order until they are destroyed. Instance serves one property and remembers the last parameter
 * set; Heard collects events under a lock, since delivery and checking may happen on different
 * threads. The listener test raises changes, waits for the expected count and compares the whole
 * sequence.
 */
#include "CoreLswr.h"
#include "Soon.h"

#include <gmock/gmock.h>

#include <chrono>
#include <cstring>
#include <mutex>
#include <thread>

namespace {

// An instance with a single property, number 7, of four bytes.
class Instance : public CorePpwr {
public:
    int gtpri(int id, int, int, unsigned& size, bool&) override
    {
        size = id == 7 ? sizeof(int) : 0;
        return id == 7 ? done : notServed;
    }
    int gtprp(int id, int, int, void* data, unsigned room, unsigned& copied) override
    {
        if (id != 7)
            return notServed;
        // Copies no more than the caller has room for: with room 2, two of the four bytes.
        copied = std::min<unsigned>(room, sizeof(int));
        std::memcpy(data, &value, copied);
        return done;
    }
    void stpar(int id, float value) override { moved = {id, value}; }

    // On a little-endian machine the bytes in memory are 4, 3, 2, 1, so a read cut to two bytes
    // gives 4, 3.
    int value = 0x01020304;
    std::pair<int, float> moved;
};

struct Heard {
    void operator()(void* object, const AudioUnitEvent& event, float value)
    {
        std::lock_guard hold(lock);
        events.push_back({object, event.id, value});
    }
    std::vector<std::tuple<void*, int, float>> whenThere(size_t count)
    {
        soon([&] {
            std::lock_guard hold(lock);
            return events.size() >= count;
        });
        // The result is a copy of everything heard so far, so an event too many shows up as well.
        std::lock_guard hold(lock);
        return events;
    }

    std::mutex lock;
    std::vector<std::tuple<void*, int, float>> events;
};

}

TEST(Properties, areReadUpToTheSizeOfTheCallersBuffer)
{
    Instance instance;
    char bytes[5] = {9, 9, 9, 9, 9};
    unsigned size = 99;
    EXPECT_EQ(instance.wgprp(7, 0, 0, nullptr, &size), CorePpwr::done);
    EXPECT_EQ(size, 4u);
    EXPECT_EQ(instance.wgprp(7, 0, 0, bytes, 2, size), CorePpwr::done);
    EXPECT_EQ(size, 2u);
    EXPECT_THAT(bytes, testing::ElementsAre(4, 3, 9, 9, 9));
    EXPECT_EQ(instance.wgprp(8, 0, 0, bytes, &size), CorePpwr::notServed);
    EXPECT_EQ(size, 0u);
}

TEST(PropertiesThreads, listenersGetEventsInOrderUntilTheyAreRemoved)
{
    Instance instance;
    int object = 0, sender = 0;
    Heard stays, goes;
    CoreLswr listener(std::ref(stays), 0.001);
    listener.auaet(&object, {AudioUnitEvent::propertyChange, &instance, 7});
    listener.auaet(&object, {AudioUnitEvent::propertyChange, &instance, 8});
    listener.auaet(&object, {AudioUnitEvent::parameterValue, &instance, 3});
    EXPECT_NE(listener.auaet(&object, {AudioUnitEvent::propertyChange, nullptr, 9}), CorePpwr::done);
    {
        // Lives only in this block. Waiting for its event before the end keeps it from being
        // removed too early, and the later change of 7 must not reach it.
        CoreLswr second(std::ref(goes), 0.001);
        second.auaet(&object, {AudioUnitEvent::propertyChange, &instance, 7});
        instance.prchg(7, 0, 0);
        goes.whenThere(1);
    }
    instance.prchg(8, 0, 0);
    // Sets the parameter on the instance and announces it with the sender as the object, not the
    // one registered.
    CoreLswr::aupst(&sender, {&instance, 3}, 0.25f);
    instance.prchg(7, 0, 0);

    using Event = std::tuple<void*, int, float>;
    EXPECT_THAT(stays.whenThere(4), testing::ElementsAre(Event(&object, 7, 0), Event(&object, 8, 0),
                                                         Event(&sender, 3, 0.25f), Event(&object, 7, 0)));
    EXPECT_THAT(goes.events, testing::SizeIs(1));
    EXPECT_EQ(instance.moved, std::pair(3, 0.25f));
}
