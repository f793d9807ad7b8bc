#pragma once

#include "CoreFrtn.h"
#include "CoreTevn.h"
#include "CoreTthh.h"

// The same stream with a thread of its own that works on the products while the audio thread is elsewhere.
// The output is the same, however much the thread gets done.
class CoreFrtt final : public CoreFrtn, private CoreTthh {
public:
    CoreFrtt(CoreFrty& output, const CoreFflc& section, int partitionSize, int first, int end, double turn,
             bool runThread);
    ~CoreFrtt() override;

    void prcss(const double* input, int count, long done) override;
    void ahead(int samples) override;

private:
    static constexpr int iCwaitprecision = 100;    // milliseconds

    void Execute() override;
    void wake();

    CoreFrtf threadsTransform;
    CoreTevn productsWait;
};
