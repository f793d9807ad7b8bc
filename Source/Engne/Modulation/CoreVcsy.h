#pragma once

#include "CoreSmph.h"
#include "CoreWave.h"

#include <mutex>
#include <optional>
#include <vector>

// The sync slots: numbered buffers that the programs of all chains share. A program writes an impulse
// response or a single value into a slot, and any program can read it. Each slot has its own lock. A slot
// number outside the range is treated as an empty slot that ignores writes.
class CoreVcsy {
public:
    CoreVcsy(CoreSptr<CorePool> pool, short count);

    // Sets whether the sync points of responses are used. If not, getof and setbk return 0.
    void setso(bool on) { offsetsCount = on; }
    short getct() const { return static_cast<short>(slots.size()); }

    // Writes an impulse response into a slot, and returns the new change count: see `changes`. With `channel`
    // -1 it writes both channels. With 0 or 1 it writes only that channel, from `left`, and the slot is empty
    // for readers until both were written separately. A gain of 0 leaves the samples unscaled.
    // `forcePositive` inverts the response if `left` is negative at `syncOffset`. It has no effect unless
    // `gain` and `syncOffset` are above 0.
    long put__(short slot, short channel, const double* left, const double* right, long count,
               long syncOffset, double gain, bool forcePositive);
    // A long response that is written in parts, and the progress.
    struct Writing {
        const double* left = nullptr;    // samples that mustn't change until put__ sets this to null
        const double* right = nullptr;
        long count = 0;
        long syncOffset = 0;
        bool forcePositive = false;
        long done = 0;    // samples written so far
    };
    // Writes the next part of a long response: up to `most` samples of both channels. Returns the new change
    // count (see `changes`) when the response is complete, otherwise no value. Readers get only the complete
    // response. If another thread has locked the slot, nothing is written. The whole response is written at
    // once if `reserve` hasn't made room for it, or if another caller has started since the first part.
    std::optional<long> put__(short slot, Writing& writing, long most);

    // Copies at most `count` samples of both channels. An empty slot leaves `left` and `right` unchanged.
    void get__(short slot, double* left, double* right, long count);
    void reserve(short slot, long count);    // allocates `count` samples, so that the audio thread needn't

    void put__(short slot, double value);    // writes a single value
    double get__(short slot);                // reads a single value; 0 if the slot is empty

    // `begin` locks a slot for the operations from here to setbk, and end__ unlocks it. For an empty slot,
    // `begin` returns false, and locks nothing.
    bool begin(short slot);
    void end__(short slot) { slots[slot].lock.unlock(); }
    // Copies up to `count` samples from `position` on, including the zeros that setbk puts before the
    // response. Fills the rest of `size` with zeros. Returns false if there are no samples at `position`.
    bool get__(short slot, short channel, long position, long count, long size, double* to) const;
    // Returns the sync point: the index of the sample at which responses are aligned.
    long getof(short slot) const { return offsetsCount ? slots[slot].syncOffset : 0; }
    // Puts zeros before the response, so that its sync point falls on the start of a block. Returns the index
    // of that block.
    short setbk(short slot, long blockLength);

    // Returns a number that grows with each change of a channel, or of either channel for -1. While it stays
    // the same, callers needn't read or write the samples again.
    long changes(short slot, short channel = -1) const;

    void clear(short slot);
    void clear();

private:
    struct Slot {
        CoreSmph lock;
        bool ready = false;
        bool arrived[2] = {};    // whether each channel was written separately
        long syncOffset = 0;     // index of the sample at which responses are aligned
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
