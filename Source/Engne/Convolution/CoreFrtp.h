#pragma once

#include "CoreFrti.h"

#include <deque>
#include <map>
#include <memory>

// Convolves one channel with one impulse response. The response is cut into partitions: small ones at its
// start, where the output is needed at once, and then larger ones, which take less time per sample. Each
// partition size has its own streams (CoreFrts).
class CoreFrtp {
public:
    // Whether a thread helps with the largest partitions. `threadAtRest` prepares a thread, but never starts
    // it.
    enum iCkern7synctype { noThread, threadAtRest, thread };

    struct Setup {
        CoreFrti::iCkern6synctype workers;
        bool zeroLatency;
        iCkern7synctype lastStream;
    };

    CoreFrtp(const CoreFflc& section, const Setup& setup);

    bool setir(const double* response, short syncChannel, bool immediate)    // see CoreFrti::setir
    {
        return worker.setir(response, syncChannel, immediate);
    }
    void finish() { worker.finish(); }
    // Convolves `count` samples. For `done`, see CoreFrts::prcss.
    void prcss(const double* input, double* output, int count, long done);
    void ahead(int count);    // works in advance; the next call of prcss must have at least `count` samples
    void clear(bool responseToo);

    bool reads() const { return worker.reads(); }    // returns whether the last response is still being read
    const ResponseReading& reading() const { return pace; }
    bool isSilent() const;    // see Kernel::isSilent
    const CoreFrtn& largest() const { return *longest; }

    // Objects for which layot returns the same number have equal partition sizes, and can add up their
    // spectra in a group sum (see GroupRole), which has a row of spectra for each partition size.
    using GroupSum = std::map<int, CoreFrtb>;
    long layot() const { return sizes; }
    GroupSum makeGroupSum(const CoreSptr<CorePool>& pool, long longestPiece) const;
    void ycnfg(GroupRole role, GroupSum* sum);    // connects the streams to a sum; null disconnects them

    std::vector<CoreAnsx> getnm() const;    // returns the streams' names

private:
    void cnfig(const CoreFflc& section, const Setup& setup);

    // Outputs of the streams, one for each partition size. In a single output, rounding would depend on the
    // order in which the streams add their results.
    std::deque<CoreFrty> outputs;
    std::vector<std::unique_ptr<CoreFrts>> streams;    // sorted by partition size; the second is a CoreFrtz
    const CoreFrtn* longest = nullptr;
    long sizes = 0;    // one bit for each partition size; all sizes are powers of two
    ResponseReading pace;
    CoreFrti worker;    // last member, and so destroyed first: its thread uses the streams
};
