#pragma once

#include "CorePool.h"
#include "CoreSptr.h"

#include <limits>
#include <optional>

class CoreCubr;    // the GPU bridge
class CoreVcsy;    // the sync slots
class CoreKrx7;    // the window that fades the ends of synchronised responses

// The left and the right channel of anything: samples, responses, windows. Responses that are the same on
// both sides can be there once, for both: who changes samples in place goes through `sides`.
struct Stereo {
    double* left = nullptr;
    double* right = nullptr;

    double* operator[](int channel) const { return channel == 0 ? left : right; }
    int sides() const { return left == right ? 1 : 2; }
    Stereo operator+(long samples) const { return {left + samples, right + samples}; }
};

// The sync slots, from begin to end, that a response is convolved with. Ranges come from program files: one
// that makes no sense is none.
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
    short begin() const { return first; }    // −1 when empty
    short end() const { return last; }       // the last one, itself in the range
    int count() const { return empty() ? 0 : last - first + 1; }

private:
    short first = -1;
    short last = -1;
};

// What a kernel knows of its H section when it is planned. Lengths are in samples.
struct CoreFflc {
    CoreSptr<CorePool> pool;
    CoreSptr<CorePool> spare;    // for what only a response that changes needs: see SparePool
    CoreCubr* bridge = nullptr;
    CoreVcsy* syncSlots = nullptr;    // may be none
    CoreKrx7* tailFade = nullptr;     // may be none

    long step = 0;            // the most that one call processes
    long firstLength = 0;     // the response as direct engines take it
    long secondLength = 0;    // the response as block engines take it
    long paddedLength = 0;    // the same, with the room that one single transform needs
    SyncRange sync;
    long hostBlock = 0;    // the smallest block that zero latency has to serve
    bool zeroLatencyAllowed = false;
    bool changesBetweenBlocks = false;    // a new response only comes when the longest block has ended
    bool isSecond = false;                // of two that take turns: it is silent until its first response
};

// One call of a kernel.
struct CoreFfxt {
    Stereo input;
    Stereo output;      // never the input
    Stereo response;    // the elements that the program's vectors mix

    long frames = 0;                    // samples to process, at most the step
    bool* responseChanged = nullptr;    // raised by the program; the kernel that took the responses lowers it
    bool* responseInUse =
        nullptr;               // a kernel that takes its time sets it until it has read them; may be none
    bool mono = false;         // the left response serves both channels
    bool immediate = false;    // a new response takes over at once instead of smoothly
    bool offline = false;      // nobody hears it yet: what takes long is waited for
    int tapOffset = 0;         // the tap that the gain-only engine plays
    short bankSlot = 0;        // how many calls came before this one in the host's block
};

// How fast a kernel reads a new response, in samples: what lies behind that can still be mixed meanwhile.
struct ResponseReading {
    long firstCall = std::numeric_limits<long>::max();
    long eachFrame = 0;    // that comes in, at most
};

// The kernels of several H sections can add up their spectra in a common bank. In each block the first runs
// before the middle ones, and these before the last, which puts out the sum; the others are silent.
enum class ChainLink : short { first, middle, last, alone };

// The arithmetic of an engine. It owns all that it needs between calls: made for an H section, then only
// processed and cleared. Nothing allocates after init. A new kernel takes its responses in its first call.
class Kernel {
public:
    virtual ~Kernel() = default;

    // Answers the samples that its ring or transform spans (0 when it has none of one size); nothing when it
    // can't run here.
    virtual std::optional<long> init(const CoreFflc& section) = 0;
    virtual void process(const CoreFfxt& call) = 0;
    // Takes the responses as that would, for who has more time.
    virtual void prepare(const CoreFfxt& /*call*/) {}
    virtual void clear(bool responsesToo) = 0;    // forgets the sound that is still to come

    // The next call will bring at least so many frames: the kernel can do now what would come due with them.
    virtual void ahead(int /*frames*/) {}

    // A block of input keeps the response that it began with. How long the longest is, 0 when there are none,
    // and how many frames are missing until it ends.
    virtual long longestBlock() const { return 0; }
    virtual long untilBlock() const { return 0; }
    virtual ResponseReading reading() const { return {}; }
    // Until it hears something, and has a new response for that, it touches none of its memory.
    virtual bool isSilent() const { return false; }

    // The common bank. Kernels can share one when their keys are equal; −1 is none. The first makes the bank,
    // the others are given it, and each keeps it until it is unlinked. Its size is the key times the calls
    // that one piece can take: a section makes all of them before the next begins. False when that failed.
    virtual long bankKey() const { return -1; }
    virtual bool link(ChainLink, CoreSptr<void>& /*bank*/, long /*size*/) { return true; }
    virtual void unlink() {}
};
