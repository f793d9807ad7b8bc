#pragma once

#include "CoreSmph.h"
#include "CoreWave.h"

#include <mutex>
#include <optional>
#include <vector>

// The sync slots: numbered places that all chains share. A program puts an impulse response or a single value
// into a slot, and other programs or its own sections read it there. Each slot has its own lock. A slot
// number outside the range is ignored, and reads as an empty slot.
class CoreVcsy {
public:
    CoreVcsy(CoreSptr<CorePool> pool, short count);

    void setso(bool on) { offsetsCount = on; }                          // false: getof and setbk return 0
    short getct() const { return static_cast<short>(slots.size()); }    // returns the number of slots

    // Writes an impulse response into a slot, and returns the slot's `changes`. With `channel` -1 it writes
    // both channels; with 0 or 1 it writes that channel from `left`, and the slot is ready when both channels
    // have come. A gain of 0 copies the samples unscaled. `forcePositive` inverts the response if `left` is
    // negative at the sync point. That needs a `gain` and a `syncOffset` above 0.
    long put__(short slot, short channel, const double* left, const double* right, long count,
               long syncOffset, double gain, bool forcePositive);
    // A long response, and how much of it is written.
    struct Writing {
        const double* left = nullptr;    // samples; don't change them until put__ sets this to null
        const double* right = nullptr;
        long count = 0;
        long syncOffset = 0;
        bool forcePositive = false;
        long done = 0;    // samples written so far
    };
    // Writes the next part of a long response: up to `most` samples of both channels. Readers get the
    // response once its last part is written; only that call returns the slot's `changes`. While another
    // thread holds the slot, nothing is written. If `reserve` has made no room, or another caller has begun
    // to write the slot since, the whole response is written at once.
    std::optional<long> put__(short slot, Writing& writing, long most);

    // Copies at most `count` samples of both channels. An empty slot leaves `left` and `right` unchanged.
    void get__(short slot, double* left, double* right, long count);
    void reserve(short slot, long count);    // allocates while loading, so that the audio thread needn't

    void put__(short slot, double value);    // writes a single value
    double get__(short slot);                // reads a single value; 0 if the slot is empty

    // Reading in pieces, by the operations from here to setbk: `begin` locks a slot, and end__ unlocks it. If
    // the slot is empty, `begin` returns false, and locks nothing.
    bool begin(short slot);
    void end__(short slot) { slots[slot].lock.relse(); }
    // Copies `count` samples from `position` on, including the zeros that setbk has put first, and adds zeros
    // up to `size`. Returns false if the slot has no samples at `position`.
    bool get__(short slot, short channel, long position, long count, long size, double* to) const;
    // Returns the position of the sync point, in samples.
    long getof(short slot) const { return offsetsCount ? slots[slot].syncOffset : 0; }
    // Puts a lead of zeros before the response, so that its sync point starts a block. Returns the index of
    // that block.
    short setbk(short slot, long blockLength);

    // Returns a number that grows with each change of a channel, or of either channel for -1, so that callers
    // needn't read or write the same samples again.
    long changes(short slot, short channel = -1) const;

    void clear(short slot);
    void clear();

private:
    struct Slot {
        CoreSmph lock;
        bool ready = false;
        bool arrived[2] = {};    // channels that were written one by one
        long syncOffset = 0;     // position of the sync point
        long lead = 0;           // zeros before the samples
        CoreSptr<CoreWave> samples;
        CoreSptr<CoreWave> next;              // the response that is being written in parts
        const Writing* writing = nullptr;     // record of the caller that writes `next`
        std::atomic<long> changes[2] = {};    // how often each channel has changed

        void change()
        {
            ++changes[0];
            ++changes[1];
        }
    };
    bool grow(Slot& slot, long count);    // makes room for `count` samples; returns false if there was enough
    bool holds(short slot) const { return slot >= 0 && slot < getct(); }

    CoreSptr<CorePool> pool;
    std::vector<Slot> slots;
    std::atomic<bool> offsetsCount = true;
};
