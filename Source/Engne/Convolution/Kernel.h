#pragma once

#include "CorePool.h"
#include "CoreSptr.h"

#include <limits>
#include <optional>

class CoreCubr;    // the GPU bridge
class CoreVcsy;    // the sync slots, which hand impulse responses from one convolution to another
class CoreKrx7;    // fades out responses that were convolved with those of sync slots

// The left and the right channel of sound or of a response. If both channels of a response are equal, both
// pointers can lead to the same samples: code that changes samples in place has to loop over sides(), or it
// changes them twice.
struct Stereo {
    double* left = nullptr;
    double* right = nullptr;

    double* operator[](int channel) const { return channel == 0 ? left : right; }
    int sides() const { return left == right ? 1 : 2; }
    Stereo operator+(long samples) const { return {left + samples, right + samples}; }
};

// A range of sync slots (CoreVcsy). An H section can convolve its response with the responses in these slots.
// Ranges come from program files: an invalid range becomes empty, or ends at the last slot.
class SyncRange {
public:
    static constexpr short iCslots = 32;

    SyncRange() = default;
    SyncRange(short begin, short end)
    {
        if (begin >= 0 && begin < iCslots && begin <= end) {
            first = begin;
            last = end < iCslots ? end : iCslots - 1;
        }
    }
    bool empty() const { return first < 0; }
    short begin() const { return first; }    // returns the first slot; −1 if the range is empty
    short end() const { return last; }       // returns the last slot, not the one behind it
    int count() const { return empty() ? 0 : last - first + 1; }

private:
    short first = -1;
    short last = -1;
};

// What a kernel has to know of its H section when it is made. Lengths are in samples.
struct CoreFflc {
    CoreSptr<CorePool> pool;
    CoreSptr<CorePool> spare;    // pool for memory that only a changing response needs: see SparePool
    CoreCubr* bridge = nullptr;
    CoreVcsy* syncSlots = nullptr;    // may be null
    CoreKrx7* tailFade = nullptr;     // may be null

    long step = 0;            // most samples in one call; direct engines take any number
    long firstLength = 0;     // length of the response for direct engines
    long secondLength = 0;    // length of the response for block engines
    long paddedLength = 0;    // size of a transform for the whole response at once
    SyncRange sync;
    long hostBlock = 0;    // length of the host's blocks, for engines without latency
    bool zeroLatencyAllowed = false;
    bool changesBetweenBlocks = false;    // new responses only come between the kernel's longest blocks
    // Whether this is the second of two kernels that take turns. The second kernel is silent until its first
    // response.
    bool isSecond = false;
};

// What a kernel gets with each call.
struct CoreFfxt {
    Stereo input;
    Stereo output;      // never the input's buffer
    Stereo response;    // response that the program has mixed (see CoreVctr)

    long frames = 0;                    // samples to process; for block engines, at most CoreFflc::step
    bool* responseChanged = nullptr;    // set by the program; kernels that copy the response clear it
    // Set while the kernel still reads the responses, which must not change meanwhile. May be null.
    bool* responseInUse = nullptr;
    bool mono = false;         // the kernel may use the left response for both channels
    bool immediate = false;    // new responses are prepared within the call, not by a thread
    bool offline = false;      // an offline render: the kernel waits for its threads
    int tapOffset = 0;         // index of the response sample that the gain-only engine uses
    short bankSlot = 0;        // number of this call within its piece of sound, from 0
};

// How many samples of a new response a kernel reads at a time. Samples that the kernel hasn't read yet can
// still be mixed.
struct ResponseReading {
    long firstCall = std::numeric_limits<long>::max();
    long eachFrame = 0;    // most samples that are read for each frame of input
};

// The place of a kernel in a chain. Kernels of several H sections can add up their spectra in a shared
// buffer, the common bank, so that only one kernel has to transform back. For each piece of sound, the first
// kernel runs before the middle ones, and the last kernel runs at the end. The last kernel puts out the sum,
// to which callers add what the others put out. A kernel that is `alone` has no bank.
enum class ChainLink : short { first, middle, last, alone };

// The arithmetic of an engine. CoreCnvl makes a kernel for an H section. A kernel allocates no memory while
// it processes.
class Kernel {
public:
    virtual ~Kernel() = default;

    // Prepares the kernel. Returns a length for the log, or nothing if the kernel can't run.
    virtual std::optional<long> init(const CoreFflc& section) = 0;
    virtual void process(const CoreFfxt& call) = 0;
    // Takes new responses without processing sound, so that the next call of process takes less time.
    virtual void prepare(const CoreFfxt& /*call*/) {}
    // Forgets the sound that is still to come. With `responsesToo`, block engines also forget the responses.
    virtual void clear(bool responsesToo) = 0;

    // Does some of the work for the next `frames` frames in advance. The next call of process must bring at
    // least that many frames.
    virtual void ahead(int /*frames*/) {}

    // The kernel convolves the input in blocks, each with the response that was current when the block began.
    // longestBlock returns the greatest block length, or 0 if each call is a block of its own. untilBlock
    // returns after how many more samples the next block of that length begins.
    virtual long longestBlock() const { return 0; }
    virtual long untilBlock() const { return 0; }
    virtual ResponseReading reading() const { return {}; }
    // Returns whether the kernel knows that all sound has ended. The kernel then doesn't touch its memory
    // until it gets sound or a new response.
    virtual bool isSilent() const { return false; }

    // These operations are about the common bank (see ChainLink). Only kernels with equal keys can share a
    // bank; a key of −1 means that the kernel can't use one. link makes the bank for the first kernel of the
    // chain, and connects the other kernels to that bank. Each kernel keeps the bank until unlink. link
    // returns false if it failed. `size` is the key times the largest number of calls that a piece of sound
    // can take.
    virtual long bankKey() const { return -1; }
    virtual bool link(ChainLink, CoreSptr<void>& /*bank*/, long /*size*/) { return true; }
    virtual void unlink() {}
};
