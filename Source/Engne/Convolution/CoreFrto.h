#pragma once

#include "CoreArpl.h"
#include "CoreFrtf.h"

#include <vector>

// A block of samples, or the spectrum of the block. The buffer is twice as long as the block, so that the
// product of two spectra is the whole convolution of their blocks. An empty block is silent, and costs no
// arithmetic.
class CoreFrto {
public:
    CoreFrto(const CoreSptr<CorePool>& pool, int samples);

    void settd(const double* samples, int count);    // sets the block to these samples, followed by silence
    // Writes the next part of a block at index `offset`. Parts must be written in order.
    void settd(int offset, const double* samples, int count);
    void td2fd(const CoreFrtf& transform);    // turns samples into their spectrum; leaves a spectrum as it is
    void fd2td(const CoreFrtf& transform);    // turns a spectrum into samples that fill the whole buffer

    void addfd(const CoreFrto& other);                   // adds another spectrum
    void addfd(const CoreFrto& a, const CoreFrto& b);    // adds the product of two spectra
    void clear() { content = silence; }

    bool empty() const { return content == silence; }
    double* getbf() const { return buffer.data(); }

private:
    enum Content { silence, samples, spectrum };

    int size;
    Content content = silence;
    CoreArpl<double> buffer;
};

// Blocks of equal size: the partitions of a response, or the spectra of future output.
using CoreFrtb = std::vector<CoreFrto>;
CoreFrtb makeBlocks(const CoreSptr<CorePool>& pool, int samples, int count);
