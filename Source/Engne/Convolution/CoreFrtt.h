#pragma once

#include "CoreFrtn.h"
#include "CoreTevn.h"
#include "CoreTthh.h"

// A CoreFrtn with a thread that computes some of the products. The output doesn't depend on how many products
// the thread computes.
class CoreFrtt final : public CoreFrtn, private CoreTthh {
public:
    CoreFrtt(CoreFrty& output, const CoreFflc& section, int partitionSize, int first, int end, double turn,
             bool runThread);
    ~CoreFrtt() override;

    void prcss(const double* input, int count, long done) override;
    void ahead(int samples) override;

private:
    static constexpr int iCwaitprecision = 100;    // timeout of each wait, in milliseconds

    void Execute() override;
    void wake();

    CoreFrtf threadsTransform;
    CoreTevn productsWait;
};
