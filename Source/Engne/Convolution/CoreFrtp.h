#pragma once

#include "CoreFrti.h"

#include <deque>
#include <map>
#include <memory>

// Convolves one channel with one impulse response. The response is cut into partitions: small ones at its
// start, where the output is due at once, and larger ones behind, which cost less. Each partition size has a
// stream (CoreFrts) of its own.
class CoreFrtp {
public:
    // Says whether a thread helps with the largest partitions. With `threadAtRest`, there is a thread that
    // never runs.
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
    void ahead(int count);    // does work early; the next call of prcss must bring at least `count` samples
    void clear(bool responseToo);

    bool reads() const { return worker.reads(); }    // returns whether the last response is still being read
    const ResponseReading& reading() const { return pace; }
    bool isSilent() const;    // see Kernel::isSilent
    const CoreFrtn& largest() const { return *longest; }

    // CoreFrtp objects with equal partition sizes, and so an equal layot, can add up their spectra in a bank.
    // The bank has a row of spectra for each partition size.
    using Bank = std::map<int, CoreFrtb>;
    long layot() const { return sizes; }
    Bank makeBank(const CoreSptr<CorePool>& pool, long longestPiece) const;
    void ycnfg(ChainLink link, Bank* bank);    // joins a bank; with null, leaves it

    std::vector<CoreAnsx> getnm() const;    // returns the streams' names

private:
    void cnfig(const CoreFflc& section, const Setup& setup);

    // Outputs of the streams. Each partition size has its own, so that rounding doesn't depend on which
    // stream works first.
    std::deque<CoreFrty> outputs;
    std::vector<std::unique_ptr<CoreFrts>> streams;    // streams by size; the head stream comes second
    const CoreFrtn* longest = nullptr;
    long sizes = 0;    // sum of the partition sizes, each of which is a power of two and so sets one bit
    ResponseReading pace;
    CoreFrti worker;    // last member, and so destroyed first: its thread uses the streams
};
