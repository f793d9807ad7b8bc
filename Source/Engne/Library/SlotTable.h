#pragma once

#include "CoreArrd.h"
#include "CoreMelc.h"

// The slots of a program library, in banks of 100. `at` extends the table if a slot number is beyond its end,
// and returns null if the number is invalid. The table never shrinks. CoreMmry calls this class while it
// holds its lock.
class SlotTable {
public:
    static constexpr int bankSize = 100;
    static constexpr int lastSlot = 65535;
    static constexpr int lastBank = 654;

    static bool isSlot(int number) { return number >= 0 && number <= lastSlot; }
    CoreMelc* at(int slot) { return isSlot(slot) ? &slots[slot] : nullptr; }
    CoreMelc* program(int slot)    // returns null for invalid numbers and free slots
    {
        CoreMelc* found = at(slot);
        return found && found->valid ? found : nullptr;
    }
    int size() const { return static_cast<int>(slots.size()); }

    int nextFree(int from);    // returns the first free slot from `from` on, or -1
    void reset(int bank);      // frees the slots of a bank
    void reset();              // frees all slots, and extends the table to whole banks

    template <class Action>
    void forEachProgram(Action action)    // calls `action` with each program's slot number and record
    {
        for (int slot = 0; slot < size(); ++slot)
            if (CoreMelc* found = program(slot))
                action(slot, *found);
    }

    template <class Test>
    int find(Test test)    // returns the slot of the first program that passes the test, or -1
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
