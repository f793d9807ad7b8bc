#pragma once

#include "CoreFrts.h"

// The head stream. Convolves with the first partition of the response when input doesn't come in whole
// blocks: the sound is due at once, but the first CoreFrtn has to wait until its block is complete. Input
// that comes as a whole block is left to the first CoreFrtn.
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
    int filled = 0;    // number of samples that the first CoreFrtn's incoming block has so far
};
