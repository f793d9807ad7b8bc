#pragma once

#include "CoreFrtm.h"
#include "CoreFrts.h"
#include "OpenProducts.h"

// A stream that works in the frequency domain. Each block of input is transformed once. Its spectrum is
// multiplied by the spectra of all partitions, and each product is added to the block of output in which it
// sounds.
//
// Products that aren't due at once are spread over the time of the next block, so that no call has to do all
// the work of a large block. Only a stream that begins with partition 0 has products that are due at once; a
// stream that begins with partition 2 has a whole block's time for all its work.
class CoreFrtn : public CoreFrts {
public:
    // Covers the response's partitions from `first`, which is 0 or 2, to `end` - 1. The output of partition 0
    // is due at once, which needs input in whole blocks; for shorter pieces, a head stream (CoreFrtz) does
    // the work of partition 0. `turn`, from 0 to 1, shifts the time of this stream's large steps, so that the
    // streams of several fronts (CoreFrtp) don't do theirs in the same call; it doesn't change the output.
    // `hasHelper` says that another thread may call pfunc.
    CoreFrtn(CoreFrty& output, const CoreFflc& section, int partitionSize, int first, int end, double turn,
             bool hasHelper = false);

    void prcss(const double* input, int count, long done) override;
    void ahead(int samples) override { work(samples); }
    bool isSilent() const override;
    void clear(bool responseToo) override;
    int untilBlock() const { return (size - filled) % size; }

    // Makes room for a new response. Returns false while no block has begun with the last response, or while
    // the incoming block uses the only version of the response (see CoreFrtm).
    bool setnj() { return !(responses.hasSingleVersion() && incoming.response) && responses.setnj(); }
    void setir(const double* response, int length) override;
    bool reads() const override { return reading.age < size; }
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
    // Multiplies the last complete block by the next partition. Returns false if no partition is left. Each
    // thread needs a transform of its own.
    bool pfunc(const CoreFrtf& transform);
    bool hasProducts() const { return products.coming() < end; }

private:
    struct CoreStel {
        CoreFrto block;
        CoreFrtm::CoreIrcl* response = nullptr;
        int place = 0;    // index in `line` of the output that begins with this block
    };
    struct Source {    // the last new response, and how much of it has been read
        const double* samples = nullptr;
        int length = 0;
        int next = 0;
        int age = 0;      // input samples since the response came; at `size`, all of it has been read
        int first = 0;    // length of the first piece after the response; reading begins after that piece
    };

    int partitions() const { return end - first; }
    void completeBlock(bool cameWhole);
    void work(int ahead);    // does all work that is due once `ahead` more samples have come
    void prepare(int step);
    void multiply(int partition, const CoreFrtf& transform);
    void finishWith(int partition);    // does all products with a partition that is about to be replaced
    void finishBlock();
    void beginOutput(long blockOfPiece);
    void putOut(CoreFrto& spectrum, long time);
    CoreFrto& lineAt(int place) { return line[place % line.size()]; }
    void cut(const double* response, int length, int number, CoreFrto& partition) const;

    const int first, end;
    const double turn;
    const int later;    // first partition whose product can wait, and be left to helpers
    CoreFrtf transform;
    CoreFrtm responses;
    Source reading;
    CoreStel incoming, complete;
    CoreFrtb line;    // spectra of the output to come, as a ring
    ChainLink link = ChainLink::alone;
    CoreFrtb* bank = nullptr;    // null while the stream isn't linked

    int filled = 0;           // number of samples that the incoming block has so far
    int place = 0;            // index in `line` of the output that began last
    int prepared;             // number of steps in prepare that are done for the complete block
    OpenProducts products;    // products that the complete block still needs
};
