#pragma once

#include "FakeEffect.h"
#include "PanelRecords.h"

#include <algorithm>

// An instance with 128 parameters. A value that the editor sends to the host is applied at once.
class FakeInstance : public FakeEffect {
public:
    FakeInstance()
    {
        for (int i = 0; i < 128; ++i)
            set(i, {});
    }

    void set(int parameter, const ParameterRecord& record)
    {
        put(PanelProperty::anyParameter + parameter, record);
    }
    void publish(const PanelSnapshot& now) { announce(PanelProperty::snapshot, now); }
    template <class T>    // sets a property, and notifies the editor
    void announce(int id, const T& value)
    {
        put(id, value);
        prchg(id, 0, 0);
    }

    CoreSmph busy;    // reading a parameter waits while a test holds this lock, as for a busy engine
    std::atomic<int> questions = 0;    // number of times that a parameter was to be read

    // Return the values that the host has received since the last call. hostCalls also returns the start and
    // the end of each gesture.
    std::vector<std::pair<int, float>> hostValues()
    {
        auto values = hostCalls();
        std::erase_if(values, [](const auto& call) { return call.second < 0; });
        return values;
    }
    static constexpr float taken = -1, letGo = -2;    // values that mark the start and the end of a gesture
    std::vector<std::pair<int, float>> hostCalls()
    {
        std::lock_guard hold(sending);
        return std::exchange(sent, {});
    }
    template <class Record>
    std::vector<Record> records(int id)
    {
        for (Written& each : takeWritten())
            kept.push_back(std::move(each));
        std::vector<Record> found;
        std::erase_if(kept, [&](const Written& each) {
            if (each.id == id)
                std::memcpy(&found.emplace_back(), each.bytes.data(), sizeof(Record));
            return each.id == id;
        });
        return found;
    }

    int gtprp(int id, int scope, int element, void* data, unsigned room, unsigned& copied) override
    {
        std::unique_lock hold(busy, std::defer_lock);
        if (id >= PanelProperty::anyParameter) {
            ++questions;
            hold.lock();
        }
        return FakeEffect::gtprp(id, scope, element, data, room, copied);
    }
    void stpar(int parameter, float value) override
    {
        set(parameter, {.reported = value, .position = value});
        std::lock_guard hold(sending);
        sent.emplace_back(parameter, value);
    }
    void repeatParameter(int parameter) override    // sends the engine's value to the host
    {
        ParameterRecord record;
        readRecord(this, PanelProperty::anyParameter + parameter, record);
        std::lock_guard hold(sending);
        sent.emplace_back(parameter, static_cast<float>(record.position));
    }
    void holdParameter(int parameter, bool held) override
    {
        std::lock_guard hold(sending);
        sent.emplace_back(parameter, held ? taken : letGo);
    }

private:
    CoreSmph sending;
    std::vector<std::pair<int, float>> sent;
    std::vector<Written> kept;
};
