#include "CoreDlls.h"
#include "Files.h"

#include <filesystem>
#include <gtest/gtest.h>

namespace {

std::string moduleImage(int version)
{
    const auto program = std::filesystem::canonical("/proc/self/exe").parent_path();
    return *readFile((program / ("../lib/libModule" + std::to_string(version) + ".so")).string());
}

}

TEST(CodeModule, eachAnswersWithItsOwnVersionHoweverOftenTheyAreLinked)
{
    const std::string images[] = {moduleImage(1), moduleImage(2)};
    const auto openFiles = [] {
        return std::distance(std::filesystem::directory_iterator("/proc/self/fd"),
                             std::filesystem::directory_iterator());
    };
    const auto before = openFiles();
    for (int round = 0; round < 1000; ++round)
        for (int version = 1; version <= 2; ++version) {
            const std::string& image = images[version - 1];
            CoreDlls module(image.data(), static_cast<int>(image.size()));
            ASSERT_TRUE(module.getpd(CoreDlls::version));
            ASSERT_EQ(module.versn(), version);
        }
    EXPECT_LE(openFiles(), before + 2);
}

TEST(CodeModule, missingEntriesAndNoCodeAnswerNothing)
{
    const std::string image = moduleImage(2);
    CoreDlls module(image.data(), static_cast<int>(image.size()));
    EXPECT_TRUE(module.getpd(CoreDlls::newInstance));
    EXPECT_FALSE(module.getpd(CoreDlls::deleteInstance));
    EXPECT_FALSE(module.getpd(3));
    const long instance = module.newi4();
    EXPECT_NE(instance, 0);
    module.deli4(instance);
    const float input[] = {1, 2};
    float output[3] = {};
    EXPECT_EQ(module.prdi4(instance, input, 2, output, 3), 0);    // not looked up yet
    EXPECT_TRUE(module.getpd(CoreDlls::predict));
    EXPECT_EQ(module.prdi4(instance, input, 2, output, 3), 1);
    EXPECT_EQ(output[1], 4);

    CoreDlls garbage("no code", 7);
    EXPECT_FALSE(garbage.getpd(CoreDlls::version));
    EXPECT_EQ(garbage.versn(), 0);
}
