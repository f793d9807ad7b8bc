#include "SlotTable.h"

int SlotTable::nextFree(int from)
{
    while (program(from))
        ++from;
    return at(from) ? from : -1;
}

void SlotTable::reset(int bank)
{
    if (bank < 0 || bank > lastBank)
        return;
    reset(bank * bankSize, (bank + 1) * bankSize);
}

void SlotTable::reset()
{
    const int banks = (size() - 1) / bankSize + 1;
    reset(0, banks * bankSize);
}

void SlotTable::reset(int first, int end)
{
    for (int slot = first; slot < end; ++slot)
        if (CoreMelc* found = program(slot))
            found->reset();
}
