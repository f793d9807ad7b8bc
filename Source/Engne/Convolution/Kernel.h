#pragma once

#include "CorePool.h"
#include "CoreSptr.h"

#include <limits>
#include <optional>

class CoreCubr;    // the GPU bridge
class CoreVcsy;    // the sync slots, which pass impulse responses from one convolution to another
class CoreKrx7;    // fades out the end of responses that were convolved with responses in sync slots

// The left and the right channel of sound or of a response. If both channels of a response are equal, both
// pointers can lead to the same samples: code that changes samples in place must loop over sides(), or it
// changes them twice.
struct Stereo {
    double* left = nullptr;
    double* right = nullptr;

    double* operator[](int channel) const { return channel == 0 ? left : right; }
    int sides() const { return left == right ? 1 : 2; }
    Stereo operator+(long samples) const { return {left + samples, right + samples}; }
};

// A range of sync slots (CoreVcsy). An H section can convolve its response with the responses in these slots.
// Ranges come from program files. If only the end is too high, the range ends at the last slot. Other invalid
// ranges are empty.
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
    short end() const { return last; }       // returns the last slot, not the one after it
    int count() const { return empty() ? 0 : last - first + 1; }

private:
    short first = -1;
    short last = -1;
};

// Settings of the H section that a kernel is made for. Lengths are in samples.
struct CoreFflc {
    CoreSptr<CorePool> pool;
    CoreSptr<CorePool> spare;    // memory that is only needed while the response changes (see SparePool)
    CoreCubr* bridge = nullptr;
    CoreVcsy* syncSlots = nullptr;    // may be null
    CoreKrx7* tailFade = nullptr;     // may be null

    long longestCall = 0;     // most samples in one call; direct algorithms take any number
    long firstLength = 0;     // length of the response for direct algorithms
    long secondLength = 0;    // length of the response for block algorithms
    long paddedLength = 0;    // size of a transform for the whole response at once
    SyncRange sync;
    long hostBlock = 0;    // length of the host's blocks, for algorithms without latency
    bool zeroLatencyAllowed = false;
    // Whether responses change only at the boundaries of the kernel's longest blocks.
    bool changesBetweenBlocks = false;
    // Whether this is the second of two kernels that alternate when the response changes. It is silent until
    // its first response.
    bool isSecond = false;
};

// Arguments of Kernel::process and Kernel::prepare.
struct CoreFfxt {
    Stereo input;
    Stereo output;      // never the input's buffer
    Stereo response;    // response that the program has mixed (see CoreVctr)

    long frames = 0;    // samples to process; for block algorithms, at most CoreFflc::longestCall
    bool* responseChanged = nullptr;    // the program sets this flag; kernels that copy the response clear it
    // Null, or a flag that is true while the kernel still reads the responses, so that the program doesn't
    // overwrite them.
    bool* responseInUse = nullptr;
    bool mono = false;         // whether the kernel may use the left response for both channels
    bool immediate = false;    // whether new responses are prepared during the call, not by a thread
    bool offline = false;      // whether the host renders offline: the kernel then waits for its threads
    int tapOffset = 0;         // index of the response sample that the gain-only algorithm uses
    short callOfPiece = 0;     // number of this call within its piece of sound, from 0
};

// How fast a kernel reads a new response. The program must mix the first `firstCall` samples before the
// kernel gets the response, and then at least `eachFrame` samples for each frame of input.
struct ResponseReading {
    long firstCall = std::numeric_limits<long>::max();
    long eachFrame = 0;
};

// The role of a kernel in a group. Kernels of several H sections can form a group: they add up their spectra
// in a shared buffer, the group sum, so that only the last kernel has to transform the sum back. For each
// piece of sound, the first kernel must run before the others, and the last one after them. Each kernel can
// have some output, so callers must add up all outputs. A kernel that is `alone` has no group.
enum class GroupRole : short { first, middle, last, alone };

// The arithmetic of an algorithm. CoreCnvl makes a kernel for an H section. A kernel allocates no memory
// while it processes.
class Kernel {
public:
    virtual ~Kernel() = default;

    // Prepares the kernel. Returns nothing if the kernel can't run, or else a number that is only logged.
    virtual std::optional<long> init(const CoreFflc& section) = 0;
    virtual void process(const CoreFfxt& call) = 0;
    // Loads new responses without processing sound, so that the next call of `process` takes less time.
    virtual void prepare(const CoreFfxt& /*call*/) {}
    // Discards all sound that is still in the kernel. With `responsesToo`, block algorithms also discard the
    // responses.
    virtual void clear(bool responsesToo) = 0;

    // Does some of the work for the next `frames` frames in advance. The next call of `process` must have at
    // least that many frames.
    virtual void ahead(int /*frames*/) {}

    // The kernel convolves the input in blocks, each with the response that was current when the block began.
    // longestBlock returns the greatest block length, or 0 if each call is a block of its own. untilBlock
    // returns the number of samples until the next block of that length begins.
    virtual long longestBlock() const { return 0; }
    virtual long untilBlock() const { return 0; }
    virtual ResponseReading reading() const { return {}; }
    // Returns whether the kernel knows that all sound has ended. The kernel then doesn't touch its memory
    // until it gets sound or a new response.
    virtual bool isSilent() const { return false; }

    // The next operations are for groups of kernels (see GroupRole). Kernels can only form a group if
    // groupKey returns the same number for them; −1 means that a kernel can't join a group. `join` makes the
    // group sum for the first kernel, and connects the other kernels to it. Returns false on failure. Each
    // kernel keeps the group sum until `leave`. `size` is groupKey() times the greatest number of `process`
    // calls that a kernel gets before the next kernel runs.
    virtual long groupKey() const { return -1; }
    virtual bool join(GroupRole, CoreSptr<void>& /*groupSum*/, long /*size*/) { return true; }
    virtual void leave() {}
};
