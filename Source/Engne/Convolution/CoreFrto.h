#pragma once

#include "CoreArpl.h"
#include "CoreFrtf.h"

#include <vector>

// A block of samples, or its spectrum. The buffer is twice as long as the block, so that the product of two
// spectra is the whole convolution of their blocks. An empty block is silence, and costs no arithmetic.
class CoreFrto {
public:
    CoreFrto(const CoreSptr<CorePool>& pool, int samples);

    void settd(const double* samples, int count);                // with silence behind them
    void settd(int offset, const double* samples, int count);    // behind those that came before
    void td2fd(const CoreFrtf& transform);                       // to the spectrum, unless it is one
    void fd2td(const CoreFrtf& transform);    // back to samples, as many as the buffer holds

    void addfd(const CoreFrto& other);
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

// Blocks of one size: the partitions of a response, or the spectra of the output to come.
using CoreFrtb = std::vector<CoreFrto>;
CoreFrtb makeBlocks(const CoreSptr<CorePool>& pool, int samples, int count);
