#pragma once

#include "CoreFrts.h"

// The head stream: convolves short pieces of input with the first partition of the response. A CoreFrtn,
// the stream for whole blocks, would put out the sound of these pieces too late, as it waits until a block is
// complete. Whole blocks are left to the CoreFrtn with the same partition size.
class CoreFrtz final : public CoreFrts {
public:
    static constexpr int iCminfftsize = 32;    // longest piece for which a direct sum is fastest, in samples

    CoreFrtz(CoreFrty& output, const CoreSptr<CorePool>& pool, int partitionSize);

    void prcss(const double* input, int count, long done) override;
    void clear(bool responseToo) override;
    void setir(const double* response, int length) override;

private:
    void convolve(const double* input, int count);

    CoreFrtf transform;
    CoreArpl<double> taps;
    CoreFrto response, stretch, result;
    int filled = 0;    // number of input samples that the present block has so far
};
