#pragma once

#include "CoreFrtm.h"
#include "CoreFrts.h"
#include "OpenProducts.h"

// The stream that works in the frequency domain. Each block of input is transformed once, and its products
// with the partitions are added to the spectra of the blocks of output that they belong to.
//
// What isn't due at once is shared out over the block that comes in next, so that no call has to do a large
// block's work alone. The first stream owes its next output to the block that has just come. Partition 2 is
// heard a block later still, so a stream that begins there has time for everything.
class CoreFrtn : public CoreFrts {
public:
    // It covers the response's partitions from `first`, 0 or 2, up to, not including, `end`. Partition 0 is
    // heard at once and so needs a block that comes whole; a head stream stands in for it when blocks come in
    // pieces. The turn, from 0 to 1, keeps streams from all doing a large step within the same call: it says
    // when they work, and never changes what is heard.
    CoreFrtn(CoreFrty& output, const CoreFflc& section, int partitionSize, int first, int end, double turn,
             bool hasHelper = false);

    void prcss(const double* input, int count, long done) override;
    void ahead(int samples) override { work(samples); }
    bool isSilent() const override;
    void clear(bool responseToo) override;
    int untilBlock() const { return (size - filled) % size; }

    // Whether it can take a new response now. The only version belongs to the block that comes in.
    bool setnj() { return !(responses.hasOne() && incoming.response) && responses.setnj(); }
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
    // Does the next open product of the last complete block; false when all are taken. Any thread may call
    // it, with a transform of its own.
    bool pfunc(const CoreFrtf& transform);
    bool hasProducts() const { return products.coming() < end; }

private:
    struct CoreStel {
        CoreFrto block;
        CoreFrtm::CoreIrcl* response = nullptr;
        int place = 0;    // in the line, of the output that begins with this block
    };
    struct Source {    // a new response, of which a part of the partitions is still to be read
        const double* samples = nullptr;
        int length = 0;
        int next = 0;
        int age = 0;      // samples that have come in since: after a block it has been read
        int first = 0;    // with the call that brought it: they are for other work
    };

    int partitions() const { return end - first; }
    void completeBlock(bool cameWhole);
    void work(int ahead);    // all that is due when so many more samples have come
    void prepare(int step);
    void multiply(int partition, const CoreFrtf& transform);
    void finishWith(int partition);    // before it is replaced
    void finishBlock();
    void beginOutput(long blockOfPiece);
    void putOut(CoreFrto& spectrum, long time);
    CoreFrto& lineAt(int place) { return line[place % line.size()]; }
    void cut(const double* response, int length, int number, CoreFrto& partition) const;

    const int first, end;
    const double turn;
    const int later;    // products from this partition on can wait, and be left to helpers
    CoreFrtf transform;
    CoreFrtm responses;
    Source reading;
    CoreStel incoming, complete;
    CoreFrtb line;    // the spectra of the output to come, as a ring
    ChainLink link = ChainLink::alone;
    CoreFrtb* bank = nullptr;    // none when it plays alone

    int filled = 0;           // samples of the incoming block
    int place = 0;            // in the line, of the output that began last
    int prepared;             // steps before the products that can wait
    OpenProducts products;    // of the complete block
};
