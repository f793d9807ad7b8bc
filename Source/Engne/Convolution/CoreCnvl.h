#pragma once

#include "CoreTime.h"
#include "Kernel.h"

#include <cmath>
#include <memory>

struct ENGINESTRUCT;

// How a node of a response tree (CoreVctr) mixes its elements into one response.
struct VECTORMIXSTRUCT {
    double gain = 1;      // gain of every element, if no control chooses among them
    double liquid = 0;    // share of the last mix that stays in the new one, 0 to 1
    double leftToLeft = 1, leftToRight = 0, rightToLeft = 0, rightToRight = 1;
    double lowWeight = 0, highWeight = 0;    // weights of the two chosen elements, multiplied by the gain
    int lowIndex = -1, highIndex = -1;       // indices of the chosen elements; −1 for no element

    bool operator==(const VECTORMIXSTRUCT&) const = default;
    bool finite() const
    {
        return std::isfinite(gain + liquid + leftToLeft + leftToRight + rightToLeft + rightToRight +
                             lowWeight + highWeight);
    }
};

// Convolves sound with the impulse response of an H section, one of a program's convolutions. Chooses one of
// 27 algorithms, makes its kernel (the object that does the arithmetic), and runs the sound through the
// kernel, piece by piece. While the audio thread or the processor's worker processes a piece, no other thread
// may choose an algorithm or make a kernel.
class CoreCnvl {
public:
    static constexpr int iCengines = 27;
    static constexpr short iCdefaultbe_ = 20;    // default replacement for block algorithms that can't run
    static constexpr short iCdefaultdir = 3;     // replaces unknown algorithms and unusable direct ones
    static constexpr const char* sCdefaultversion = "N/A";

    CoreCnvl(CoreSptr<CorePool> pool, CoreAnsx name, CoreCubr* bridge, CoreVcsy* syncSlots,
             CoreKrx7* tailFade);
    ~CoreCnvl();
    // setPools and setChanges take effect with the next plan_. CoreFflc explains their arguments.
    void setPools(CoreSptr<CorePool> pool, CoreSptr<CorePool> spare, bool isSecond)
    {
        section.pool = std::move(pool);
        section.spare = std::move(spare);
        section.isSecond = isSecond;
    }
    void setChanges(bool betweenBlocks) { section.changesBetweenBlocks = betweenBlocks; }
    CoreCnvl(const CoreCnvl&) = delete;
    CoreCnvl& operator=(const CoreCnvl&) = delete;

    // These operations take the number of an algorithm, 0 to 26. For other numbers, they return false or 0.
    // getbe returns whether the algorithm convolves in blocks, as all GPU algorithms do.
    static bool getbe(int algorithm);
    static int getmp(int algorithm);    // returns the shortest block length for the algorithm, in samples
    // Returns whether an algorithm can run on this machine. With `zeroLatency`, the algorithm must also add
    // no latency.
    bool ldble(int algorithm, bool zeroLatency) const;

    // Returns the version of the GPU bridge; "N/A" if the bridge can't be used.
    const CoreAnsx& getbv() const { return gpuVersion; }

    // An algorithm, and the section that it is for. Lengths are in samples. CoreFflc explains those members
    // that have no comment.
    struct Choice {
        int algorithm = 0;
        int block = 0;    // CoreFflc::longestCall for algorithms that convolve in blocks
        long firstLength = 0;
        long secondLength = 0;    // 0 or less keeps the earlier value
        long paddedLength = 0;    // 0 or less keeps the earlier value
        SyncRange sync;
        long hostBlock = 0;
        bool zeroLatency = false;    // whether the algorithm must add no latency
        // Whether the algorithm must add no latency, and has to take pieces as short as the host's blocks.
        bool partitionedLatency = false;
    };
    // Deletes the present kernel and chooses an algorithm, or its replacement if that algorithm can't run.
    // Returns getcb(), or −1 if `block` is 0 or less.
    int set__(const Choice& choice);
    void set__();    // deletes the kernel, and forgets which algorithm was chosen
    // Sets the algorithm that replaces block algorithms that can't run. A direct algorithm is ignored.
    void setdb(short algorithm);
    short getdb() const { return defaultBlockAlgorithm; }

    // The next operations describe the chosen algorithm. `error` returns whether this algorithm replaces one
    // that can't run.
    bool error() const { return fellBack; }
    bool getbe() const;    // returns whether the algorithm convolves in blocks
    bool getpt() const;    // returns whether the algorithm runs on the GPU
    bool perfr() const;    // returns whether the algorithm runs on the CPU
    int getmp() const;     // returns the shortest block length for the algorithm, in samples
    int getcb() const;     // returns the fewest samples that the algorithm should get at once
    // Returns whether this section can join a group of H sections, which add up their spectra (see
    // GroupRole). The sections of a group need the same algorithm number, `groupKey` and `longestCall`.
    bool getci(long& groupKey, int& longestCall) const;

    // plan_ makes the kernel of the chosen algorithm, and returns false if the algorithm can't run. delpl
    // deletes the kernel. planc lets the kernel join a group (see GroupRole) if it can share a sum, and
    // returns false if that failed. delpc lets the kernel leave the group.
    bool plan_();
    void delpl();
    void set_c(CoreSptr<void> groupSum, GroupRole role, long size);    // sets the group for planc
    bool planc();
    void delpc();
    const CoreSptr<void>& grplc() const { return groupSum; }    // returns the sum that planc made or joined

    // The next operations set members of CoreFfxt for later calls of the kernel. After set__ has chosen an
    // algorithm, call `setup` and setms again.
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

    void clear(bool responsesToo);    // discards all sound that is still in the kernel; see Kernel::clear
    void prepare(Stereo response);    // passes a new response to the kernel before the next piece

    // cnvlc, vltry and cnvsy convolve a piece of sound with a response. While a GPU algorithm works, the load
    // meter `processor` is paused, and `device` runs.
    struct Meters {
        CoreTime& processor;
        CoreTime& device;
    };
    struct Piece {
        Stereo in, out;
        Stereo response;
        int frames;
        Meters meters;
    };
    void cnvlc(const Piece& piece);

    // Does a part of the next piece's work in advance, while the host's short blocks are still collected into
    // that piece. `frames` is the number of samples collected so far.
    void ahead(int frames)
    {
        if (kernel)
            kernel->ahead(static_cast<int>(std::min<long>(frames, section.longestCall)));
    }
    // See the operations of the same names in Kernel.
    long longestBlock() const { return kernel ? kernel->longestBlock() : 0; }
    long untilBlock() const { return kernel ? kernel->untilBlock() : 0; }
    ResponseReading reading() const { return kernel ? kernel->reading() : ResponseReading(); }
    bool isSilent() const { return kernel && kernel->isSilent(); }

    // Convolves a power of the input, and adds the result to the output. `power` keeps the power between
    // calls: the first call of a series uses the input itself, the second its square, and so on. `answer` is
    // a scratch buffer. With `first`, the call begins a series, and overwrites the output. With `restart`, it
    // begins a series, but still adds to the output.
    struct PowerBuffers {
        Stereo power, answer;
    };
    void vltry(bool restart, bool first, const Piece& piece, PowerBuffers buffers);

    // Runs one of the two kernels of a crossfade. The input is multiplied by the kernel's fade `window`,
    // which is read backwards from `windowPosition`, and then convolved. For the first kernel, set `assign`:
    // the call overwrites the output, and copies the input to `inputCopy`. For the second kernel, the call
    // adds to the output, and updates `windowPosition`. `faded` and `answer` are scratch buffers.
    struct FadeBuffers {
        Stereo inputCopy, faded, answer;
    };
    void cnvsy(bool assign, const Piece& piece, FadeBuffers buffers, const double* window,
               long& windowPosition);

    // Arithmetic on elements, which are responses of n samples. copy1 copies to `to` + `offset`, writes
    // silence if `from` is null, and turns subnormal samples to zero if `flush` is set.
    static void copy1(double* to, const double* from, long n, long offset, bool flush);
    static void adj_1(Stereo element, long n, double factor);    // multiplies an element by a factor
    // Fades in the first `inCount` of n samples and fades out the last `outCount`.
    static void fade1(long n, Stereo element, long inCount, const double* fadeIn, long outCount,
                      const double* fadeOut);

    // vmix1 mixes elements into `target`. With `controlled`, it mixes the two that a control has chosen,
    // otherwise all.
    struct Inputs {
        double* const* left;
        double* const* right;
        int count;
        long from = 0;    // index of the input sample that goes into the first sample of the target
    };
    static void vmix1(bool controlled, bool panned, const VECTORMIXSTRUCT& mix, long n, Stereo target,
                      Inputs inputs);

private:
    void run(Stereo in, Stereo answer, const Piece& piece);
    void findGpu();

    CoreAnsx name;
    CoreAnsx gpuVersion = sCdefaultversion;
    CoreFflc section;
    CoreFfxt call;
    bool unchanged = false;    // flag that `call.responseChanged` points to until `setup` is called

    const ENGINESTRUCT* algorithm = nullptr;    // null until an algorithm is chosen
    short defaultBlockAlgorithm = iCdefaultbe_;
    bool fellBack = false;
    bool partitionedLatency = false;

    std::unique_ptr<Kernel> kernel;
    CoreSptr<void> groupSum;
    GroupRole groupRole = GroupRole::alone;
    long groupSumSize = 0;
};
