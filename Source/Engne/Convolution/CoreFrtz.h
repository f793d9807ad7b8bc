#pragma once

#include "CoreFrts.h"

// The head of the response, for input that does not come in whole blocks: what a host plays must sound at
// once, and the first partition stream has to wait until its block is complete. A whole block it leaves to
// that stream.
class CoreFrtz final : public CoreFrts {
public:
    static constexpr int iCminfftsize = 32;    // up to here the direct sum is quicker than transforms

    CoreFrtz(CoreFrty& output, const CoreSptr<CorePool>& pool, int partitionSize);

    void prcss(const double* input, int count, long done) override;
    void clear(bool responseToo) override;
    void setir(const double* response, int length) override;

private:
    void convolve(const double* input, int count);

    CoreFrtf transform;
    CoreArpl<double> taps;
    CoreFrto response, stretch, result;
    int filled = 0;    // samples of the first partition stream's incoming block
};
