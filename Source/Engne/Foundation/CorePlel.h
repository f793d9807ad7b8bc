#pragma once

#include "CoreAnsx.h"
#include "CoreSmph.h"

#include <atomic>
#include <functional>
#include <map>
#include <thread>

// The registry of processing elements that several owners can share: pairs of buffers for the left and right
// channel. An element that another owner already registered alike is used by both, and freed when the last
// one releases it.
class CorePlel {
public:
    using Release = std::function<void(void* left, void* right)>;

    // What makes two elements alike.
    struct Likeness {
        CoreAnsx key;
        long length = 0;
        long setting = 0;
        long sizes[2] = {};
        long number = 0;

        bool operator==(const Likeness&) const = default;
    };

    // From begin to end__ the calling thread keeps the registry to itself and registers into the named group.
    // Use the scope guard below.
    void begin(const CoreAnsx& group, bool share);
    void end__();

    // Registers the pair and answers its id. When an equal one can be shared, the new pair is released and
    // `left` and `right` become the registered one.
    int addel(Release release, void*& left, void*& right, const Likeness& likeness, const void* owner);
    void relel(int id, bool force = false);    // lets one reference go; forced, all of them

private:
    struct Element {
        Release release;
        void* left;
        void* right;
        Likeness likeness;
        const void* owner;
        CoreAnsx group;
        int references = 1;
    };

    class Entry;

    CoreSmph lock;
    std::atomic<std::thread::id> groupHolder;    // the thread between begin and end__
    CoreAnsx group;
    bool sharing = false;
    std::map<int, Element> elements;
    int lastId = -1;
};

class PlelGroup {
public:
    PlelGroup(CorePlel& registry, const CoreAnsx& name, bool share) : registry(registry)
    {
        registry.begin(name, share);
    }
    ~PlelGroup() { registry.end__(); }
    PlelGroup(const PlelGroup&) = delete;
    PlelGroup& operator=(const PlelGroup&) = delete;

private:
    CorePlel& registry;
};
