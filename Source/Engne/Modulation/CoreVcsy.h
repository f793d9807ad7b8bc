#pragma once

#include "CoreSmph.h"
#include "CoreWave.h"

#include <mutex>
#include <optional>
#include <vector>

// The sync slots: numbered places through which one chain hands an impulse response, or a single value, to
// another. The engine front owns them. Every slot has its own lock; a slot number outside is ignored and
// reads as an empty slot.
class CoreVcsy {
public:
    CoreVcsy(CoreSptr<CorePool> pool, short count);

    void setso(bool on) { offsetsCount = on; }    // off: every slot reports an offset of 0
    short getct() const { return static_cast<short>(slots.size()); }

    // An element: `channel` -1 writes both channels, 0 or 1 that one with the LEFT samples; the slot is ready
    // when both have come. A gain of 0 copies unscaled. `forcePositive` turns the sign of an element whose
    // sample at the sync point is negative. Answers the slot's `changes`.
    long put__(short slot, short channel, const double* left, const double* right, long count,
               long syncOffset, double gain, bool forcePositive);
    // Both channels of a long element in parts, for who has little time. Readers get it when the last part is
    // there. Answers the slot's `changes` then, and nothing before; who holds the slot is not waited for.
    struct Writing {
        const double* left = nullptr;    // they stay as they are until it is done; null: it is
        const double* right = nullptr;
        long count = 0;
        long syncOffset = 0;
        bool forcePositive = false;
        long done = 0;
    };
    std::optional<long> put__(short slot, Writing& writing, long most);

    void get__(short slot, double* left, double* right, long count);
    void reserve(short slot, long count);    // while loading: the audio thread then writes without allocating

    void put__(short slot, double value);
    double get__(short slot);    // 0 when the slot is empty

    // Reading in pieces: the slot stays locked from a `begin` that answered true to `end__`.
    bool begin(short slot);
    void end__(short slot) { slots[slot].lock.relse(); }
    // Zeros up to `size` behind the samples, and the lead in front. False when there is nothing at
    // `position`.
    bool get__(short slot, short channel, long position, long count, long size, double* to) const;
    long getof(short slot) const { return offsetsCount ? slots[slot].syncOffset : 0; }
    // Leads the element so that its sync point meets the start of a block; answers the number of that block.
    short setbk(short slot, long blockLength);

    // Another number when a slot has changed since: in that channel, or in any of both with -1. So nobody has
    // to write or read again what stays as it is.
    long changes(short slot, short channel = -1) const;

    void clear(short slot);
    void clear();

private:
    struct Slot {
        CoreSmph lock;
        bool ready = false;
        bool arrived[2] = {};    // the channels that came one by one
        long syncOffset = 0;
        long lead = 0;
        CoreSptr<CoreWave> samples;
        CoreSptr<CoreWave> next;              // that is being written in parts
        const Writing* writing = nullptr;     // by whom
        std::atomic<long> changes[2] = {};    // of each channel

        void change()
        {
            ++changes[0];
            ++changes[1];
        }
    };
    bool grow(Slot& slot, long count);    // to two channels of that length, when it must
    bool holds(short slot) const { return slot >= 0 && slot < getct(); }

    CoreSptr<CorePool> pool;
    std::vector<Slot> slots;
    std::atomic<bool> offsetsCount = true;
};
