#pragma once

#include "CoreAnsx.h"

#include <array>
#include <optional>
#include <string_view>
#include <vector>

// Public keys (Ed25519) of the makers whose code may run here. A signed image ends with the signature of all
// bytes before it.
class ModuleKeys {
public:
    static constexpr int signatureBytes = 64;

    ModuleKeys() = default;                       // no keys: refuses all code
    explicit ModuleKeys(const CoreAnsx& text);    // `text`: keys in hexadecimal, with blanks between them

    // Returns the image without its signature; nothing if none of the keys has made that signature.
    std::optional<std::string_view> verified(std::string_view signedImage) const;

private:
    std::vector<std::array<unsigned char, 32>> keys;
};

// Signs code modules, for their makers.
struct ModuleSigner {
    static ModuleSigner make_();                                       // makes a new key
    static std::optional<ModuleSigner> read_(const CoreAnsx& text);    // reads what `secret` returned

    CoreAnsx secret() const;                           // returns the private key in hexadecimal
    CoreAnsx publicKey() const;                        // returns the public key, for MODULEKEYS in the setup
    std::string sign(std::string_view image) const;    // returns the signed image

    std::array<unsigned char, 64> key;
};
