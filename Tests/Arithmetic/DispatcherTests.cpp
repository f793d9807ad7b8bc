#include "FftInterface.h"
#include "Library.h"
#include "SimdInterface.h"
#include "TemporaryFolder.h"

#include <gmock/gmock.h>

namespace fs = std::filesystem;

namespace {

// Returns the function of this name in the library. The linked function only gives the type.
template <typename Function>
Function* entry(const Library& library, Function*, const char* name)
{
    return library[name];
}
}

TEST(Dispatcher, usesTheBuildForThisCpu)
{
    int threads = 0, counter = 5;
    astnt(8);
    agtnt(&threads);
    EXPECT_EQ(archbridge_test(), 1);
    EXPECT_EQ(threads, 1);
    EXPECT_EQ(asmbridge_test(), 1);
    EXPECT_TRUE(asmbridge_issm2());
    EXPECT_EQ(asmbridge_ininc(&counter) + asmbridge_indec(&counter), 0);
    EXPECT_EQ(counter, 5);
}

// A dispatcher without builds in its folder calculates with its own code. It finds builds that are added
// later.
TEST(Dispatcher, worksWithoutABuildAndFindsItLater)
{
    const auto installed = Library::folderOf(reinterpret_cast<void*>(archbridge_test));
    TemporaryFolder folder;
    fs::copy(installed / "libZeph01x64.kernel", folder.path);
    fs::copy(installed / "libQuor00x64.kernel", folder.path);
    const Library fft(folder.path / "libZeph01x64.kernel"), simd(folder.path / "libQuor00x64.kernel");
    ASSERT_TRUE(fft && simd);

    int threads = 77;
    entry(fft, agtnt, "agtnt")(&threads);
    EXPECT_EQ(threads, 77);
    EXPECT_EQ(entry(fft, archbridge_test, "archbridge_test")(), 2);
    EXPECT_EQ(entry(simd, asmbridge_test, "asmbridge_test")(), 2);
    EXPECT_FALSE(entry(simd, asmbridge_issm2, "asmbridge_issm2")());

    RealFft* spec;
    double data[]{1, 0, 0, 0};
    entry(fft, afir_, "afir_")(&spec, 2, 2, 2);
    entry(fft, affri, "affri")(data, spec, nullptr);
    EXPECT_THAT(data, testing::ElementsAre(1, 1, 1, 0));
    double* array = data;
    entry(simd, asmbridge_mixr1, "asmbridge_mixr1")(2, &array, &array, 2);
    EXPECT_THAT(data, testing::ElementsAre(4, 4, 1, 0));

    for (const auto& file : fs::directory_iterator(installed))
        if (file.path().extension() == ".kernel" && !fs::exists(folder.path / file.path().filename()))
            fs::copy(file.path(), folder.path);
    EXPECT_EQ(entry(fft, archbridge_test, "archbridge_test")(), 1);
    EXPECT_TRUE(entry(simd, asmbridge_issm2, "asmbridge_issm2")());
    entry(fft, affr_, "affr_")(spec);    // the build has to free a plan that the dispatcher has made
}
