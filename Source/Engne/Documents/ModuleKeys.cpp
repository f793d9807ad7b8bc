/*
 * Signs module images and checks them with libsodium's Ed25519 functions. ModuleSigner makes or
 * reads a secret key, and sign appends the signature to the image. ModuleKeys parses a list of
 * public keys in hexadecimal, the form that publicKey returns, and verified splits the signature
 * off again and tests it against them.
 */
#include "ModuleKeys.h"

#include <algorithm>
#include <sodium.h>
#include <tuple>

namespace {

static_assert(ModuleKeys::signatureBytes == crypto_sign_BYTES);

const unsigned char* bytesOf(std::string_view text)
{
    return reinterpret_cast<const unsigned char*>(text.data());
}

template <size_t size>
std::optional<std::array<unsigned char, size>> fromHex(std::string_view digits)
{
    std::array<unsigned char, size> bytes;
    size_t count = 0;
    const bool read =
        sodium_hex2bin(bytes.data(), size, digits.data(), digits.size(), nullptr, &count, nullptr) == 0;
    // The count rejects texts with too few digits, which would leave the last bytes unset.
    return read && count == size ? std::optional(bytes) : std::nullopt;
}

CoreAnsx toHex(const unsigned char* bytes, size_t count)
{
    // sodium_bin2hex also writes a final zero: 32 bytes need 65 characters, of which 64 remain.
    std::string digits(2 * count + 1, '\0');
    sodium_bin2hex(digits.data(), digits.size(), bytes, count);
    digits.pop_back();
    return digits;
}

}

ModuleKeys::ModuleKeys(const CoreAnsx& text)
{
    std::ignore = sodium_init();    // selects the library's fastest functions for this CPU
    std::string_view rest = trimmed(text);
    while (!rest.empty()) {
        const auto end = std::ranges::find_if(rest, isWhiteSpace);
        // Words that aren't a key of the right length are skipped without an error.
        if (const auto key = fromHex<crypto_sign_PUBLICKEYBYTES>({rest.begin(), end}))
            keys.push_back(*key);
        rest = trimmed({end, rest.end()});
    }
}

std::optional<std::string_view> ModuleKeys::verified(std::string_view signedImage) const
{
    // At least one byte of image has to precede the signature; this also keeps the subtraction
    // below from wrapping.
    if (signedImage.size() <= signatureBytes)
        return {};
    const std::string_view image = signedImage.substr(0, signedImage.size() - signatureBytes);
    const auto* signature = bytesOf(signedImage) + image.size();
    // One matching key is enough. Without keys, no image is accepted.
    const bool known = std::ranges::any_of(keys, [&](const auto& key) {
        return crypto_sign_verify_detached(signature, bytesOf(image), image.size(), key.data()) == 0;
    });
    // The result is a view into signedImage, so it is valid only as long as those bytes are.
    return known ? std::optional(image) : std::nullopt;
}

ModuleSigner ModuleSigner::make_()
{
    ModuleSigner made;
    std::array<unsigned char, crypto_sign_PUBLICKEYBYTES> publicKey;
    if (sodium_init() < 0)
        throw CoreAnsx("No source of random numbers");
    // The public half isn't kept, as publicKey derives it from the secret key.
    crypto_sign_keypair(publicKey.data(), made.key.data());
    return made;
}

std::optional<ModuleSigner> ModuleSigner::read_(const CoreAnsx& text)
{
    const auto key = fromHex<crypto_sign_SECRETKEYBYTES>(trimmed(text));
    return key ? std::optional(ModuleSigner{*key}) : std::nullopt;
}

CoreAnsx ModuleSigner::secret() const
{
    return toHex(key.data(), key.size());
}

CoreAnsx ModuleSigner::publicKey() const
{
    std::array<unsigned char, crypto_sign_PUBLICKEYBYTES> half;
    crypto_sign_ed25519_sk_to_pk(half.data(), key.data());
    return toHex(half.data(), half.size());
}

std::string ModuleSigner::sign(std::string_view image) const
{
    std::array<unsigned char, crypto_sign_BYTES> signature;
    crypto_sign_detached(signature.data(), nullptr, bytesOf(image), image.size(), key.data());
    return std::string(image).append(reinterpret_cast<const char*>(signature.data()), signature.size());
}
