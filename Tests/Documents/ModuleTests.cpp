/*
 * The tests sign the files of small modules, load them from memory through `CoreDlls`, and call
 * their functions. The manager `here` holds the public key of `signer`, so code runs only with a
 * signature by that key. A function has to be looked up with getpd() before its call does
 * anything; without that, the call returns 0.
 */
#include "CoreDlls.h"
#include "Modules/Image.h"

#include <gtest/gtest.h>

namespace {

const ModuleSigner signer = ModuleSigner::make_();
const auto here = std::make_shared<CoreDlmg>(signer.publicKey());

// The module is loaded only for this expression and looks up a single function.
bool runs(const std::string& image, const CoreSptr<CoreDlmg>& manager)
{
    return CoreDlls(image.data(), static_cast<int>(image.size()), manager).getpd(CoreDlls::version);
}

}

TEST(CodeModule, eachModuleReportsItsOwnVersionHoweverOftenItIsLoaded)
{
    const std::string images[] = {signer.sign(moduleImage(1)), signer.sign(moduleImage(2))};
    // Counts the entries of /proc/self/fd, one for each open file of the process. The listing
    // opens a file itself, but does so in each count.
    const auto openFiles = [] {
        return std::distance(std::filesystem::directory_iterator("/proc/self/fd"),
                             std::filesystem::directory_iterator());
    };
    const auto before = openFiles();
    // 2000 loads make even a single file left open at each load visible. Both versions take turns,
    // because one that stays in memory could answer for the other.
    for (int round = 0; round < 1000; ++round)
        for (int version = 1; version <= 2; ++version) {
            const std::string& image = images[version - 1];
            CoreDlls module(image.data(), static_cast<int>(image.size()), here);
            ASSERT_TRUE(module.getpd(CoreDlls::version));
            ASSERT_EQ(module.versn(), version);
        }
    EXPECT_LE(openFiles(), before + 2);
}

TEST(CodeModule, missingFunctionsAndInvalidCodeReturnZero)
{
    const std::string image = signer.sign(moduleImage(2));
    CoreDlls module(image.data(), static_cast<int>(image.size()), here);
    EXPECT_TRUE(module.getpd(CoreDlls::newInstance));
    // The test module has no such function, so deli4() below must cope without it.
    EXPECT_FALSE(module.getpd(CoreDlls::deleteInstance));
    EXPECT_FALSE(module.getpd(3));
    const long instance = module.newi4();
    EXPECT_NE(instance, 0);
    module.deli4(instance);
    const float input[] = {1, 2};
    float output[3] = {};
    EXPECT_EQ(module.prdi4(instance, input, 2, output, 3), 0);    // the function isn't looked up yet
    EXPECT_TRUE(module.getpd(CoreDlls::predict));
    EXPECT_EQ(module.prdi4(instance, input, 2, output, 3), 1);
    // The module multiplies by its version: 2 * input[1] = 4. The third output starts again at
    // input[0].
    EXPECT_EQ(output[1], 4);

    // The signature is valid, so this gets as far as loading and fails there.
    const std::string noCode = signer.sign("no code");
    CoreDlls garbage(noCode.data(), static_cast<int>(noCode.size()), here);
    EXPECT_FALSE(garbage.getpd(CoreDlls::version));
    EXPECT_EQ(garbage.versn(), 0);
}

TEST(CodeModule, onlyCodeThatATrustedKeyHasSignedRuns)
{
    const std::string code = moduleImage(1);
    const std::string image = signer.sign(code);
    const ModuleSigner stranger = ModuleSigner::make_();
    // The text may hold several keys, with other words between them and in upper case.
    const auto trustsBoth =
        std::make_shared<CoreDlmg>(stranger.publicKey() + "  no key\n" + signer.publicKey().UpperCase());
    std::string changed = image;
    // A single changed bit in the middle of the code spoils the signature.
    changed[code.size() / 2] ^= 1;

    EXPECT_TRUE(runs(image, here));
    EXPECT_TRUE(runs(image, trustsBoth));
    // Without a manager, or with one that has no key, no code runs.
    EXPECT_FALSE(runs(image, nullptr));
    EXPECT_FALSE(runs(image, std::make_shared<CoreDlmg>()));
    EXPECT_FALSE(runs(stranger.sign(code), here));
    EXPECT_FALSE(runs(code, here));
    EXPECT_FALSE(runs(changed, here));
    EXPECT_FALSE(runs("", here));

    // A signer made again from the stored secret has the same key.
    const auto stored = ModuleSigner::read_(signer.secret());
    ASSERT_TRUE(stored);
    EXPECT_TRUE(runs(stored->sign(code), here));
}
