#include "SimdInterface.h"

#include <gmock/gmock.h>

#include <vector>

using namespace testing;

TEST(Simd, TwoSampleStepCarriesTheLastTapOver)
{
    alignas(16) const double kernel[]{1, 2, 3, 4};
    for (auto step : {asmbridge_cnvm2, asmbridge_cnvm6}) {
        alignas(16) double ring[12]{};
        const double input[]{1, 10};
        double output[2];
        step(input, output, kernel, ring, 4, 4);
        EXPECT_THAT(output, ElementsAre(1, 12));
        EXPECT_THAT(ring, ElementsAre(1, 12, 23, 34, 40, 0, 23, 34, 40, 0, 0, 0));
    }
}
