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
    // Does some of the work for the next samples in advance. The next call of prcss must have at least
    // `samples` samples.
    virtual void ahead(int /*samples*/) {}
    virtual bool isSilent() const { return true; }    // returns whether nothing is left to add to the output
    virtual void clear(bool responseToo) = 0;         // discards all sound, and the response if `responseToo`

    // Sets a new response; null means silence. The stream reads only its own stretch of the response, and may
    // do so until reads() returns false.
    virtual void setir(const double* response, int length) = 0;
    virtual bool reads() const { return false; }

    // These operations set a response that another thread has transformed. initp allocates blocks, setip
    // writes the transformed response into them, and setir exchanges them for the stream's present blocks. If
    // initp returns no blocks, pass the samples to the other setir instead.
    virtual CoreFrtb initp(const CoreSptr<CorePool>&) const { return {}; }
    virtual void setip(const double*, int /*length*/, CoreFrtb&, const CoreFrtf&) const {}
    virtual void setir(CoreFrtb&) {}

    // Sets the group sum, in which the streams of several H sections add up their spectra (see GroupRole).
    // The sum has a spectrum for each block that can begin within a piece of sound. Null disconnects the
    // stream.
    virtual void sety_(GroupRole, CoreFrtb* /*groupSum*/) {}

    const CoreAnsx& getnm() const { return name; }

    const int size;    // length of a partition, and of a block of input, in samples

protected:
    CoreFrty& output;
    long time = 0;    // number of input samples since the start

private:
    CoreAnsx name;    // partition size in eight digits, then a letter for the kind of stream
};
