#pragma once

#include "CoreTime.h"
#include "Kernel.h"

#include <cmath>
#include <memory>

struct ENGINESTRUCT;

// How a vector's elements are mixed into its kernel.
struct VECTORMIXSTRUCT {
    double gain = 1;      // of every element, when no control chooses among them
    double liquid = 0;    // the share of the old kernel that stays
    double leftToLeft = 1, leftToRight = 0, rightToLeft = 0, rightToRight = 1;
    double lowWeight = 0, highWeight = 0;    // of the two chosen elements; they include the gain
    int lowIndex = -1, highIndex = -1;       // −1: none

    bool operator==(const VECTORMIXSTRUCT&) const = default;
    bool finite() const
    {
        return std::isfinite(gain + liquid + leftToLeft + leftToRight + rightToLeft + rightToRight +
                             lowWeight + highWeight);
    }
};

// The convolution engine of one H section. It chooses one of 27 engines, plans it, and runs the sound through
// it, piece by piece. Its owner plans and unplans only while no piece runs.
class CoreCnvl {
public:
    static constexpr int iCengines = 27;
    static constexpr short iCdefaultbe_ = 20;    // what stands in for a block engine that can't run
    static constexpr short iCdefaultdir = 3;     // and for every other
    static constexpr const char* sCdefaultversion = "N/A";

    CoreCnvl(CoreSptr<CorePool> pool, CoreAnsx name, CoreCubr* bridge, CoreVcsy* syncSlots,
             CoreKrx7* tailFade);
    ~CoreCnvl();
    // Before it is planned: see CoreFflc.
    void setPools(CoreSptr<CorePool> pool, CoreSptr<CorePool> spare, bool isSecond)
    {
        section.pool = std::move(pool);
        section.spare = std::move(spare);
        section.isSecond = isSecond;
    }
    void setChanges(bool betweenBlocks) { section.changesBetweenBlocks = betweenBlocks; }
    CoreCnvl(const CoreCnvl&) = delete;
    CoreCnvl& operator=(const CoreCnvl&) = delete;

    // The engines of the table. Numbers from outside are checked with getbe first.
    static bool getbe(int engine);                     // a block engine; false outside 0 to 26
    static int getmp(int engine);                      // the smallest partition it works with
    bool ldble(int engine, bool zeroLatency) const;    // it runs on this machine, without latency if asked
    const CoreAnsx& getbv() const { return gpuVersion; }    // of the GPU bridge; "N/A" without a device

    // The choice, which ends the old plan. It answers the samples that one call takes, −1 without a block.
    // A padded or a second length of 0 or less leaves the earlier one.
    int set__(int engine, int block, long firstLength, long paddedLength, long secondLength, SyncRange sync,
              long hostBlock, bool zeroLatency, bool partitionedLatency);
    void set__();                // forgets the choice and its plan
    void setdb(short engine);    // ignored unless it is a block engine
    short getdb() const { return defaultBlockEngine; }

    // The chosen engine.
    bool error() const { return fellBack; }    // it stands in for the one that was asked for
    bool getbe() const;                        // a block engine
    bool getpt() const;                        // runs on the GPU
    bool perfr() const;                        // its calls aren't measured apart
    int getmp() const;                         // its smallest partition
    int getcb() const;                         // samples a call, at most the host's block where that counts
    bool getci(long& bankKey, int& step) const;    // whether it can share a common bank, and what must match

    // The plan. plan_ answers false when the engine can't run.
    bool plan_();
    void delpl();
    void set_c(CoreSptr<void> bank, ChainLink link, long size);    // for the next planc
    bool planc();                                                  // true also for an engine without bank
    void delpc();
    const CoreSptr<void>& grplc() const { return bank; }    // the bank in use after planc

    void setup(bool* responseChanged, bool* responseInUse = nullptr)
    {
        call.responseChanged = responseChanged;
        call.responseInUse = responseInUse;
        if (responseInUse)
            *responseInUse = false;
    }
    void setms(bool mono) { call.mono = mono; }
    void setcs(bool immediate) { call.immediate = immediate; }
    void setff(int tapOffset) { call.tapOffset = tapOffset; }
    void setOffline(bool offline) { call.offline = offline; }
    void clear(bool responsesToo);
    void prepare(Stereo response);    // takes it now, and not with the next piece

    // The sound, in pieces of any length. A GPU engine stops the meter `processor` meanwhile and runs the
    // meter `device`. `work` and `y` have room for a piece: what the kernel hears and what it answers.
    struct Meters {
        CoreTime& processor;
        CoreTime& device;
    };
    void cnvlc(Stereo in, Stereo out, Stereo response, int frames, Meters meters);

    // While a host's short blocks are collected into a piece: so many frames of it have come. Long responses
    // make use of the time.
    void ahead(int frames)
    {
        if (kernel)
            kernel->ahead(static_cast<int>(std::min<long>(frames, section.step)));
    }
    // A block of input keeps the response that it began with. How long the longest is, 0 when there are none,
    // and how many frames are missing until it ends.
    long longestBlock() const { return kernel ? kernel->longestBlock() : 0; }
    long untilBlock() const { return kernel ? kernel->untilBlock() : 0; }
    ResponseReading reading() const { return kernel ? kernel->reading() : ResponseReading(); }
    bool isSilent() const { return kernel && kernel->isSilent(); }    // see Kernel

    // One term of a power series: section k convolves the input's power k + 1 and adds it to the output.
    // `restart` begins again with the input itself.
    void vltry(bool restart, bool first, Stereo in, Stereo out, Stereo response, Stereo work, Stereo y,
               int frames, Meters meters);

    // What the kernel hears goes through a window, which is read backwards from its position: what it heard
    // before, it plays to the end. The outgoing kernel assigns and copies the input; then the incoming one
    // adds and moves the position.
    void cnvsy(bool assign, Stereo in, Stereo out, Stereo response, Stereo inputCopy, Stereo faded, Stereo y,
               const double* window, long& windowPosition, int frames, Meters meters);

    // The elements: responses of n samples, the same for every engine. Whatever changes one turns its
    // subnormal samples to zero, so that the kernels needn't.
    static void copy1(double* to, const double* from, long n, long offset, bool flush);    // null: zeros
    static void adj_1(Stereo element, long n, double factor);
    // A fade-in over the first samples and a fade-out over the last of n; counts of 0 fade nothing.
    static void fade1(long n, Stereo element, long inCount, const double* fadeIn, long outCount,
                      const double* fadeOut);

    // Mixes elements into a target: the two that a control chose, or all.
    struct Inputs {
        double* const* left;
        double* const* right;
        int count;
        long from = 0;    // the sample that belongs to the target's first
    };
    static void vmix1(bool controlled, bool panned, const VECTORMIXSTRUCT& mix, long n, Stereo target,
                      Inputs inputs);

private:
    void run(Stereo in, Stereo y, Stereo response, int frames, Meters meters);
    void findGpu();

    CoreAnsx name;
    CoreAnsx gpuVersion = sCdefaultversion;
    CoreFflc section;
    CoreFfxt call;
    bool unchanged = false;    // what `call` looks at until setup

    const ENGINESTRUCT* engine = nullptr;    // the chosen one
    short defaultBlockEngine = iCdefaultbe_;
    bool fellBack = false;
    bool partitionedLatency = false;

    std::unique_ptr<Kernel> kernel;
    CoreSptr<void> bank;
    ChainLink bankLink = ChainLink::alone;
    long bankSize = 0;
};
