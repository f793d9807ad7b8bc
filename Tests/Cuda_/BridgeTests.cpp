#include "Allocations.h"
#include "BridgeDrivers.h"
#include "Device.h"

#include <cmath>
#include <complex>
#include <dlfcn.h>
#include <gmock/gmock.h>

using testing::StartsWith;

template <class Object, class Create, class Destroy>
static void expectCleanFailures(Create create, Destroy destroy)
{
    int failures = 0;
    for (bool valid = false; !valid; ++failures) {
        Object* object = nullptr;
        allocationsLeft = failures;
        valid = create(&object);
        allocationsLeft = -1;
        destroy(object);
    }
    EXPECT_GT(failures, 2);
}

TEST(Bridge, anyFailedAllocationMakesAnObjectInvalid)
{
    BRIDGEEXTENSION real{3, 64, 128, 65, 150, 64, 128}, complex{3, 64, 128, 128, 150, 64, 128};
    expectCleanFailures<CoreOp32>([&](CoreOp32** object) { return cudabridge_op32p(&real, object); },
                                  cudabridge_op32d);
    expectCleanFailures<CoreAf32>([&](CoreAf32** object) { return cudabridge_af32p(&complex, object); },
                                  cudabridge_af32d);
    expectCleanFailures<CoreFc32>(
        [](CoreFc32** plan) { return cudabridge_plan_(64, nullptr, nullptr, -1, 1, plan); },
        cudabridge_despl);
}

TEST(Bridge, refusesInvalidSizes)
{
    const BRIDGEEXTENSION good{3, 64, 128, 65, 150, 64, 128};
    std::vector<BRIDGEEXTENSION> bad(8, good);
    bad[0].iPartitions = 0;
    bad[1].iPartitions = 1L << 40;
    bad[2].iBlocksize = 129;
    bad[3].iBins = 64;
    bad[4].iIrlength = 127;
    bad[5].iPartsize = -1;
    bad[6].iFftsize = 0;
    bad[7].iFftsize = (1L << 32) + 128;
    for (BRIDGEEXTENSION& sizes : bad) {
        CoreOp32* object = nullptr;
        EXPECT_FALSE(cudabridge_op32p(&sizes, &object)) << &sizes - &bad[0];
        cudabridge_op32d(object);
    }

    BRIDGEEXTENSION noPowerOfTwo{1, 50, 100, 100, 50, 50, 100};
    CoreAf32* object = nullptr;
    EXPECT_FALSE(cudabridge_af32p(&noPowerOfTwo, &object));
    cudabridge_af32d(object);

    CoreFc32* plan = nullptr;
    EXPECT_FALSE(cudabridge_plan_(0, nullptr, nullptr, -1, 1, &plan));
    cudabridge_despl(plan);
}

TEST(Bridge, tellsItsVersionAndDevice)
{
    char buffer[256];
    char* text = buffer;
    cudabridge_versn(&text);
    EXPECT_STREQ(text, "VoCuBr03 1.1.034");
    EXPECT_EQ(cudabridge_check(), 0);

    EXPECT_EQ(cudabridge_devcs(), 1);
    EXPECT_TRUE(cudabridge_cudav(0, &text));
    EXPECT_THAT(text, testing::EndsWith(" Mb - c2030 - d2030 - r2030"));
    EXPECT_TRUE(cudabridge_cudav(5, &text));
    EXPECT_THAT(text, StartsWith(" - 0 MHz - 0 Mb"));
}

TEST(Bridge, plansTransformABatchOfRowsThereAndBack)
{
    constexpr int n = 1024, batch = 4, row = n + 2, bytes = 16416;
    void* memory;
    ASSERT_TRUE(cudabridge_mallc(&memory, bytes + 4));
    float* const rows = static_cast<float*>(memory);
    const Samples signal = noise(1, batch * row);
    std::copy(signal.begin(), signal.end(), rows);
    rows[bytes / 4] = 7;

    CoreFc32 *there, *back;
    ASSERT_TRUE(cudabridge_plan_(n, rows, rows, -1, batch, &there));
    ASSERT_TRUE(cudabridge_plan_(n, rows, rows, 1, batch, &back));

    cudabridge_exect(there);
    for (int i = 0; i < batch; ++i) {
        std::complex<double> bin3;
        for (int k = 0; k < n; ++k)
            bin3 += signal[i * row + k] * std::polar(1.0, -2 * M_PI * 3 * k / n);
        EXPECT_NEAR(rows[i * row + 6], bin3.real(), 1e-3);
        EXPECT_NEAR(rows[i * row + 7], bin3.imag(), 1e-3);
    }
    cudabridge_exect(back);
    for (int i = 0; i < batch; ++i)
        for (int k = 0; k < n; ++k)
            ASSERT_NEAR(rows[i * row + k], n * signal[i * row + k], 1e-2);

    stop_();
    cudabridge_exect(there);
    EXPECT_EQ(rows[5], 0);
    EXPECT_EQ(init_(0), 0);

    EXPECT_EQ(rows[bytes / 4], 7);
    cudabridge_despl(there);
    cudabridge_despl(back);
    cudabridge_free_(memory);
}

#ifdef GPU_BRIDGE
// The library that is built for a GPU must also open on a machine without one.
TEST(Bridge, builtForAGpuOpensWithoutOne)
{
    void* const library = dlopen(GPU_BRIDGE, RTLD_LAZY | RTLD_LOCAL);
    ASSERT_TRUE(library) << dlerror();
    const auto bound = [&]<class Function>(Function*, const char* name) {
        return reinterpret_cast<Function*>(dlsym(library, name));
    };
    if (bound(cudabridge_devcs, "cudabridge_devcs")() > 0)
        GTEST_SKIP() << "there is a GPU";

    char buffer[256];
    char* text = buffer;
    EXPECT_FALSE(bound(cudabridge_cudav, "cudabridge_cudav")(0, &text));
    EXPECT_THAT(text, StartsWith(" - 0 MHz - 0 Mb - c2030 - d0"));

    BRIDGEEXTENSION sizes{3, 64, 128, 65, 150, 64, 128};
    CoreOp32* object = nullptr;
    EXPECT_FALSE(bound(cudabridge_op32p, "cudabridge_op32p")(&sizes, &object));
    EXPECT_TRUE(object);
    bound(cudabridge_op32d, "cudabridge_op32d")(object);
    dlclose(library);
}
#endif
