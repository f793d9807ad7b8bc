#pragma once

#include "CoreButl.h"
#include "CoreFrto.h"
#include "CoreFrty.h"
#include "Kernel.h"

// One part of a partitioned convolution: it convolves the input with its stretch of the impulse response, in
// partitions of one size, and adds the result to the output.
class CoreFrts {
public:
    CoreFrts(CoreFrty& output, int partitionSize, char kind)
        : size(partitionSize), output(output), name(CoreButl::lpad_(partitionSize, 8, '0') + CoreAnsx(kind))
    {
    }
    virtual ~CoreFrts() = default;

    // `done`: what this piece of sound has brought before.
    virtual void prcss(const double* input, int count, long done) = 0;
    // The next call will bring at least so many samples: it can do now what would come due with them.
    virtual void ahead(int /*samples*/) {}
    virtual bool isSilent() const { return true; }    // but for what is in the output
    virtual void clear(bool responseToo) = 0;         // forgets what it has heard, and begins a new block

    // A new response, of which it takes its own stretch; null is silence. It can take its time, and reads the
    // samples until then.
    virtual void setir(const double* response, int length) = 0;
    virtual bool reads() const { return false; }

    // The same in two steps: a worker transforms the response into blocks of its own, and the stream then
    // only exchanges them for its own. A stream that has no such blocks takes the samples.
    virtual CoreFrtb initp(const CoreSptr<CorePool>&) const { return {}; }
    virtual void setip(const double*, int /*length*/, CoreFrtb&, const CoreFrtf&) const {}
    virtual void setir(CoreFrtb&) {}

    // The bank in which linked streams of several fronts add up their spectra: one for each block that a
    // piece can begin.
    virtual void sety_(ChainLink, CoreFrtb* /*bank*/) {}

    const CoreAnsx& getnm() const { return name; }

    const int size;    // samples of a partition, and of a block

protected:
    CoreFrty& output;
    long time = 0;    // of the next sample that comes in, or goes out

private:
    CoreAnsx name;    // the size in eight digits, and the kind
};
