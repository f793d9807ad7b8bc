/*
 * Keeps properties as raw bytes by id and plays the engine's side of reading and writing them.
 * Tests fill the properties with put, and the code under test reads them through gtpri and gtprp.
 * What it writes through stprp goes to a separate list and doesn't change the properties, so it
 * can't be read back from them. One mutex guards both stores, so a test and the editor may use
 * them from different threads.
 */
#pragma once

#include "CorePpwr.h"

#include <cstring>
#include <map>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

// An instance whose properties a test sets. It keeps everything that is written to it, in order.
class FakeEffect : public CorePpwr {
public:
    struct Written {
        int id;
        std::string bytes;
    };

    // Replaces the whole property with the bytes of the values, so T must be a plain type without
    // pointers to data of its own.
    template <class T>
    void put(int id, const T* values, size_t count)
    {
        std::lock_guard hold(lock);
        properties[id].assign(reinterpret_cast<const char*>(values), count * sizeof(T));
    }
    template <class T>
    void put(int id, const T& value)
    {
        // Takes no lock here, since the other put takes it and the mutex can't be locked twice by
        // one thread.
        put(id, &value, 1);
    }

    void remove(int id)    // removes a property, so that reading it fails
    {
        std::lock_guard hold(lock);
        properties.erase(id);
    }

    std::vector<Written> takeWritten()    // returns what was written since the last call
    {
        std::lock_guard hold(lock);
        return std::exchange(written, {});
    }

    int gtpri(int id, int, int, unsigned& size, bool& writable) override
    {
        std::lock_guard hold(lock);
        const auto found = properties.find(id);
        if (found == properties.end())
            return notServed;
        size = unsigned(found->second.size());
        writable = true;
        return done;
    }
    int gtprp(int id, int, int, void* data, unsigned room, unsigned& copied) override
    {
        std::lock_guard hold(lock);
        const auto found = properties.find(id);
        if (found == properties.end())
            return notServed;
        // A short buffer isn't an error: of 12 bytes, a room of 8 gets the first 8, and copied
        // says so.
        copied = std::min(room, unsigned(found->second.size()));
        std::memcpy(data, found->second.data(), copied);
        return done;
    }
    int stprp(int id, int, int, const void* data, unsigned size) override
    {
        std::lock_guard hold(lock);
        written.push_back({id, std::string(static_cast<const char*>(data), size)});
        return done;
    }

private:
    std::mutex lock;
    std::map<int, std::string> properties;
    std::vector<Written> written;
};
