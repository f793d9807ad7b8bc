#pragma once

#include "CoreAnsx.h"

#include <array>
#include <optional>
#include <string_view>
#include <vector>

// Whose code may run here: public keys (Ed25519). A signed image ends with the signature of all bytes before.
class ModuleKeys {
public:
    static constexpr int signatureBytes = 64;

    ModuleKeys() = default;                       // nobody's
    explicit ModuleKeys(const CoreAnsx& text);    // hexadecimal, with blanks between the keys

    // The image without its signature; nothing when none of the keys made that.
    std::optional<std::string_view> verified(std::string_view signedImage) const;

private:
    std::vector<std::array<unsigned char, 32>> keys;
};

// The other half, for whoever makes modules.
struct ModuleSigner {
    static ModuleSigner make_();                                       // with a new key
    static std::optional<ModuleSigner> read_(const CoreAnsx& text);    // one that `secret` gave

    CoreAnsx secret() const;       // hexadecimal, as `publicKey`
    CoreAnsx publicKey() const;    // for MODULEKEYS
    std::string sign(std::string_view image) const;

    std::array<unsigned char, 64> key;
};
