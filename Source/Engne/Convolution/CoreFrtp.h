#pragma once

#include "CoreFrti.h"

#include <deque>
#include <map>
#include <memory>

// Convolves one channel with one impulse response, in partitions that grow along it: small ones at its start,
// where the output is due at once, and large ones, which cost less, behind them. Each size is a stream.
class CoreFrtp {
public:
    // Whether a thread helps with the largest partitions.
    enum iCkern7synctype { noThread, threadAtRest, thread };

    struct Setup {
        CoreFrti::iCkern6synctype workers;
        bool zeroLatency;
        iCkern7synctype lastStream;
    };

    CoreFrtp(const CoreFflc& section, const Setup& setup);

    bool setir(const double* response, short syncChannel, bool immediate)    // see CoreFrti
    {
        return worker.setir(response, syncChannel, immediate);
    }
    void finish() { worker.finish(); }
    // The output is not the input. A piece of sound can take several calls; `done` is what came before.
    void prcss(const double* input, double* output, int count, long done);
    void ahead(int count);    // the next call will bring at least so many samples
    void clear(bool responseToo);

    bool reads() const { return worker.reads(); }    // the last response
    const ResponseReading& reading() const { return pace; }
    bool isSilent() const;    // see Kernel
    const CoreFrtn& largest() const { return *longest; }

    // Fronts of equal layout can sum their spectra in a bank, which has a row for each partition size.
    using Bank = std::map<int, CoreFrtb>;
    long layot() const { return sizes; }
    Bank makeBank(const CoreSptr<CorePool>& pool, long longestPiece) const;
    void ycnfg(ChainLink link, Bank* bank);    // none: it plays alone

    std::vector<CoreAnsx> getnm() const;    // the streams' names

private:
    void cnfig(const CoreFflc& section, const Setup& setup);

    // One for each size, so that sums don't depend on whose turn was first
    std::deque<CoreFrty> outputs;
    std::vector<std::unique_ptr<CoreFrts>> streams;    // by size, the head behind its partition stream
    const CoreFrtn* longest = nullptr;
    long sizes = 0;    // of the partitions; each is a power of two, a bit here
    ResponseReading pace;
    CoreFrti worker;    // is destroyed first: its thread uses the streams
};
