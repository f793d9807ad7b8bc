#pragma once

#include "CoreDspc.h"
#include "CorePpwr.h"
#include "PanelRecords.h"

#include <atomic>
#include <cstring>
#include <utility>

// A plug-in instance without an engine: it keeps what an editor writes, and serves what a test sets.
class FakeInstance : public CorePpwr {
public:
    PanelSnapshot snapshot;
    std::array<ParameterRecord, 128> parameters;
    uint8_t keyboard = 0;
    std::atomic<bool> closed = false;
    std::atomic<int> editors = 0;

    // Everything that was sent since the last question.
    std::vector<std::pair<int, float>> hostValues() { return take(toHost); }
    std::vector<CoreDspc::CoreMslc> messages() { return take(toDisplay); }
    std::vector<PointerRecord> pointers() { return take(pointerStates); }
    std::vector<std::pair<int, double>> engineValues() { return take(toEngine); }
    std::vector<std::string> choices() { return take(menuChoices); }

    void publish(const PanelSnapshot& next)
    {
        set([&] { snapshot = next; });
        prchg(PanelProperty::snapshot, 0, 0);
    }
    void wantKeys(bool wanted)
    {
        set([&] { keyboard = wanted; });
        prchg(PanelProperty::keyboard, 0, 0);
    }
    void arm(const std::vector<PopupItem>& entries, const CoreCnst::POPMENUSTATELOC& place)
    {
        set([&] {
            items = entries;
            menu = place;
            menu.active = !entries.empty();
            menu.entries = int(entries.size());
        });
        prchg(PanelProperty::menuState, 0, 0);
    }

    // Holds back all that read a parameter, as a busy engine does.
    CoreSmph busy;

    int gtprp(int id, int, int, void* data, unsigned room, unsigned& copied) override
    {
        if (closed)
            return instanceFailed;
        const auto copy = [&](const void* from, size_t size) {
            copied = unsigned(std::min<size_t>(room, size));
            std::memcpy(data, from, copied);
            return done;
        };
        if (id >= PanelProperty::anyParameter) {
            std::scoped_lock hold(busy, lock);
            return copy(&parameters[id - PanelProperty::anyParameter], sizeof(ParameterRecord));
        }
        std::lock_guard hold(lock);
        switch (id) {
        case PanelProperty::snapshot:
            return copy(&snapshot, sizeof snapshot);
        case PanelProperty::keyboard:
            return copy(&keyboard, 1);
        case PanelProperty::displayData:
            return copy(cells.data(), cells.size() * sizeof(double));
        case PanelProperty::menuState:
            return copy(&menu, sizeof menu);
        case PanelProperty::menuItems:
            return copy(items.data(), items.size() * sizeof(PopupItem));
        }
        return notServed;
    }

    int stprp(int id, int, int, const void* data, unsigned) override
    {
        std::lock_guard hold(lock);
        const auto keep = [data](auto& list) { std::memcpy(&list.emplace_back(), data, sizeof list.back()); };
        if (id >= PanelProperty::anyParameter) {
            ParameterRecord record;
            std::memcpy(&record, data, sizeof record);
            if (record.writeSecond)
                toEngine.emplace_back(id - PanelProperty::anyParameter, record.second);
        } else if (id == PanelProperty::message)
            keep(toDisplay);
        else if (id == PanelProperty::pointer)
            keep(pointerStates);
        else if (id == PanelProperty::clients)
            editors += *static_cast<const uint8_t*>(data) ? 1 : -1;
        else if (id == PanelProperty::menuChoice)
            menuChoices.push_back(static_cast<const PopupItem*>(data)->text);
        return done;
    }

    int gtpri(int id, int, int, unsigned& size, bool&) override
    {
        std::lock_guard hold(lock);
        size = id == PanelProperty::displayData ? unsigned(cells.size() * sizeof(double)) : 0;
        return done;
    }

    void stpar(int id, float value) override
    {
        std::lock_guard hold(lock);
        toHost.emplace_back(id, value);
        parameters[id].value = parameters[id].second = value;
    }

    std::vector<double> cells;    // of the character display

private:
    template <class T>
    std::vector<T> take(std::vector<T>& list)
    {
        std::lock_guard hold(lock);
        return std::exchange(list, {});
    }
    template <class Change>
    void set(Change change)
    {
        std::lock_guard hold(lock);
        change();
    }

    CoreSmph lock;
    std::vector<std::pair<int, float>> toHost;
    std::vector<std::pair<int, double>> toEngine;
    std::vector<CoreDspc::CoreMslc> toDisplay;
    std::vector<PointerRecord> pointerStates;
    std::vector<std::string> menuChoices;
    std::vector<PopupItem> items;
    CoreCnst::POPMENUSTATELOC menu;
};
