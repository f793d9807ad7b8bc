#pragma once

#include "CoreButl.h"
#include "CoreFrto.h"
#include "CoreFrty.h"
#include "Kernel.h"

// A stream: one part of a partitioned convolution (CoreFrtp). Convolves the input with its own stretch of the
// impulse response, in partitions of one size, and adds the result to the output.
class CoreFrts {
public:
    CoreFrts(CoreFrty& output, int partitionSize, char kind)
        : size(partitionSize), output(output), name(CoreButl::lpad_(partitionSize, 8, '0') + CoreAnsx(kind))
    {
    }
    virtual ~CoreFrts() = default;

    // Convolves `count` samples and adds the result to the output. A piece of sound can take several calls:
    // `done` is how many samples of the piece earlier calls have processed.
    virtual void prcss(const double* input, int count, long done) = 0;
    // Does some of the work for the next samples in advance. The next call of prcss must bring at least
    // `samples` samples.
    virtual void ahead(int /*samples*/) {}
    virtual bool isSilent() const { return true; }    // returns whether nothing is left to add to the output
    virtual void clear(bool responseToo) = 0;         // forgets all sound, and the response if `responseToo`

    // Sets a new response, of which the stream reads its own stretch; null is silence. The samples must not
    // change while reads() returns true.
    virtual void setir(const double* response, int length) = 0;
    virtual bool reads() const { return false; }

    // Sets a new response in two steps: a worker transforms the response into blocks of its own (initp,
    // setip), and the stream then only exchanges these blocks for its present ones (setir). If initp returns
    // no blocks, the stream has to get the response as samples.
    virtual CoreFrtb initp(const CoreSptr<CorePool>&) const { return {}; }
    virtual void setip(const double*, int /*length*/, CoreFrtb&, const CoreFrtf&) const {}
    virtual void setir(CoreFrtb&) {}

    // Sets the bank in which linked streams of several fronts (CoreFrtp) add up their spectra. The bank has a
    // spectrum for each block that can begin within a piece of sound. Null ends the link.
    virtual void sety_(ChainLink, CoreFrtb* /*bank*/) {}

    const CoreAnsx& getnm() const { return name; }

    const int size;    // length of a partition, and of a block of input, in samples

protected:
    CoreFrty& output;
    long time = 0;    // number of input samples since the start

private:
    CoreAnsx name;    // partition size in eight digits, then a letter for the kind of stream
};
