#pragma once

#include "CoreFrtm.h"
#include "CoreFrts.h"
#include "OpenProducts.h"

// A stream that works in the frequency domain. Each block of input is transformed once. Its spectrum is
// multiplied by the spectra of all partitions, and each product is added to the block of output that it
// belongs to.
//
// Only the products with partitions 0 and 1 are needed as soon as a block is complete. The others are
// computed in portions during the next block, so that no call has to do all the work of a large block.
class CoreFrtn : public CoreFrts {
public:
    // Convolves with the partitions from `first`, which is 0 or 2, to `end` - 1. Partition 0 is only used for
    // blocks that arrive in one call; for shorter pieces, a head stream (CoreFrtz) replaces it. `turn`, from
    // 0 to 1, shifts the stream's work in time, so that several convolutions spread their work over different
    // calls. The output stays the same. With `hasHelper`, another thread may call pfunc.
    CoreFrtn(CoreFrty& output, const CoreFflc& section, int partitionSize, int first, int end, double turn,
             bool hasHelper = false);

    void prcss(const double* input, int count, long done) override;
    void ahead(int samples) override { work(samples); }
    bool isSilent() const override;
    void clear(bool responseToo) override;
    int untilBlock() const { return (size - filled) % size; }

    // Prepares for a new response. Returns false if this isn't possible yet: a block must have begun since
    // the previous response. If the stream keeps only one version of the response (see CoreFrtm), the
    // response can only change between blocks.
    bool setnj() { return !(responses.hasSingleVersion() && incoming.response) && responses.setnj(); }
    void setir(const double* response, int length) override;
    bool reads() const override { return reading.age < size; }
    CoreFrtb initp(const CoreSptr<CorePool>& pool) const override;
    void setip(const double* response, int length, CoreFrtb& partitions,
               const CoreFrtf& transform) const override;
    void setir(CoreFrtb& partitions) override;
    void sety_(GroupRole newRole, CoreFrtb* newSum) override
    {
        role = newRole;
        groupSum = newSum;
    }

protected:
    // Multiplies the last complete block by the next partition. Returns false if no partition is left. Each
    // thread must use a `transform` of its own.
    bool pfunc(const CoreFrtf& transform);
    bool hasProducts() const { return products.coming() < end; }

private:
    struct CoreStel {
        CoreFrto block;
        CoreFrtm::CoreIrcl* response = nullptr;
        int place = 0;    // index in `line` of the output that starts at the same time as this block
    };
    struct Source {    // the last new response, and how much of it has been read
        const double* samples = nullptr;
        int length = 0;
        int next = 0;
        int age = 0;      // input samples since the response was set; at `size`, the reading has ended
        int first = 0;    // length of the first portion of input since the response was set
    };

    int partitions() const { return end - first; }
    void completeBlock(bool cameWhole);
    void work(int ahead);    // does all work that will be due when `ahead` more samples have arrived
    void prepare(int step);
    void multiply(int partition, const CoreFrtf& transform);
    void finishWith(int partition);    // computes all products with a partition that is about to be replaced
    void finishBlock();
    void beginOutput(long blockOfPiece);
    void putOut(CoreFrto& spectrum, long time);
    CoreFrto& lineAt(int place) { return line[place % line.size()]; }
    void cut(const double* response, int length, int number, CoreFrto& partition) const;

    const int first, end;
    const double turn;
    const int later;    // from this partition on, products can wait, or be computed by a helper
    CoreFrtf transform;
    CoreFrtm responses;
    Source reading;
    CoreStel incoming, complete;
    CoreFrtb line;    // ring of spectra for future output
    GroupRole role = GroupRole::alone;
    CoreFrtb* groupSum = nullptr;    // sum of several H sections (see GroupRole); null without a group

    int filled = 0;           // number of samples that the incoming block has so far
    int place = 0;            // index in `line` of the output that began last
    int prepared;             // number of steps of `prepare` that are done for the block `complete`
    OpenProducts products;    // products that the block `complete` still needs
};
