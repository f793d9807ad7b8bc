#include "FftInterface.h"

#include <gmock/gmock.h>

#include <vector>

using namespace testing;

TEST(Fft, PacksARampAndScalesAsAsked)
{
    const std::vector<double> ramp{0, 1, 2, 3, 4, 5, 6, 7};
    for (auto [scaling, back] : {std::pair{2, 1.0}, {3, 8.0}, {0, 8.0}, {4, 1.0}, {1, 1.0}}) {
        RealFft* spec;
        afir_(&spec, 3, scaling, 2);
        auto data = ramp;
        affri(data.data(), spec, nullptr);
        if (scaling == 2) {
            const double expected[]{28, -4, -4, 9.656854249, -4, 4, -4, 1.656854249};
            EXPECT_THAT(data, Pointwise(DoubleNear(1e-8), expected));
        }
        afrri(data.data(), spec, nullptr);
        for (int i = 0; i < 8; ++i)
            EXPECT_NEAR(data[i], back * ramp[i], 1e-12) << "scaling " << scaling;
        affr_(spec);
    }
}
