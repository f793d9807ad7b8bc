/*
 * A writer holds the gate while it collects all 16 permits, so earlier readers finish and later
 * ones wait.
 */
#include "CoreSmwr.h"

#include <mutex>

void CoreSmwr::lckrs()
{
    std::lock_guard passing(gate);
    readers.locks();
}

void CoreSmwr::lckws()
{
    gate.locks();
    for (int slot = 0; slot < readerSlots; ++slot)
        readers.locks();
}

void CoreSmwr::rlsws()
{
    for (int slot = 0; slot < readerSlots; ++slot)
        readers.relse();
    gate.relse();
}
