#pragma once

#include "CoreFrtm.h"
#include "CoreFrts.h"
#include "CoreFrty.h"

#include <atomic>

// The stream that works in the frequency domain. Each block of input is transformed once, and its products
// with the partitions are added to the spectra of the blocks of output that they belong to.
//
// The block's own partition and the next are due at once; the others only when the next block is complete, so
// they are shared out over the calls until then. No call has to do a large block's work alone.
class CoreFrtn : public CoreFrts {
public:
    // It covers the response's partitions from `first` up to, not including, `end`. Partition 0 is heard at
    // once and so needs a block that comes whole; a head stream stands in for it when blocks come in pieces.
    CoreFrtn(const CoreSptr<CorePool>& pool, int partitionSize, int first, int end, char kind = 'N');

    void prcss(const double* input, double* output, int count, long done) override;
    void clear(bool responseToo) override;

    bool setnj() { return responses.setnj(); }    // whether it can take a new response now
    void setir(const double* response, int length) override;
    CoreFrtb initp(const CoreSptr<CorePool>& pool) const override;
    void setip(const double* response, int length, CoreFrtb& partitions,
               const CoreFrtf& transform) const override;
    void setir(CoreFrtb& partitions) override;
    void sety_(ChainLink newLink, CoreFrtb* newBank) override
    {
        link = newLink;
        bank = newBank;
    }

protected:
    // Does the next open product of the last complete block; false when all are taken. Any thread may call
    // it, with a transform of its own.
    bool pfunc(const CoreFrtf& transform);
    bool hasProducts() const { return nextProduct < end; }

private:
    struct CoreStel {
        CoreFrto block;
        CoreFrtm::CoreIrcl* response = nullptr;
        int place = 0;    // in the line, of the output that begins with this block
    };

    void completeBlock(bool cameWhole);
    void multiply(int partition, const CoreFrtf& transform);
    void shareProducts();    // a part of them, as much as the incoming block has grown
    void finishProducts();
    void beginOutput(long blockOfPiece);
    void cut(const double* response, int length, CoreFrtb& partitions) const;

    const int first, end;
    CoreFrtf transform;
    CoreFrtm responses;
    CoreStel incoming, complete;
    CoreFrtb line;    // the spectra of the output to come, as a ring
    CoreFrty output;
    ChainLink link = ChainLink::alone;
    CoreFrtb* bank = nullptr;    // none when it plays alone

    int filled = 0;                                // samples of the incoming block
    int place = 0;                                 // in the line, of the output that begins next
    std::atomic<int> nextProduct, productsDone;    // of the complete block, up to `end`
};
