#pragma once

#include "CoreArrd.h"
#include "CoreMelc.h"

// The slots of a library, in banks of 100. Looking at a slot makes the table reach it, and the table never
// shrinks. Numbers come from texts and properties, so everything that is no slot number has no slot.
class SlotTable {
public:
    static constexpr int bankSize = 100;
    static constexpr int lastSlot = 65535;
    static constexpr int lastBank = 654;

    static bool isSlot(int number) { return number >= 0 && number <= lastSlot; }
    CoreMelc* at(int slot) { return isSlot(slot) ? &slots[slot] : nullptr; }
    CoreMelc* program(int slot)    // null for a free one, too
    {
        CoreMelc* found = at(slot);
        return found && found->valid ? found : nullptr;
    }
    int size() const { return static_cast<int>(slots.size()); }

    int nextFree(int from);    // the first free slot from there on; -1 when there is no room
    void reset(int bank);      // frees the slots of a bank
    void reset();              // of all banks, which are whole afterwards

    template <class Action>
    void forEachProgram(Action action)    // with the slot number and its record
    {
        for (int slot = 0; slot < size(); ++slot)
            if (CoreMelc* found = program(slot))
                action(slot, *found);
    }

    template <class Test>
    int find(Test test)    // the first program that passes it, or -1
    {
        for (int slot = 0; slot < size(); ++slot)
            if (const CoreMelc* found = program(slot); found && test(*found))
                return slot;
        return -1;
    }

private:
    void reset(int first, int end);

    CoreArrd<CoreMelc> slots;
};
