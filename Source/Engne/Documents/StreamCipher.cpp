#include "StreamCipher.h"

#include <array>
#include <cstdint>
#include <numeric>
#include <utility>

std::string withKeyStream(std::string_view bytes, std::string_view key)
{
    std::string result(bytes);
    if (key.empty())
        return result;

    std::array<uint8_t, 256> state;
    std::iota(state.begin(), state.end(), uint8_t{0});
    uint8_t j = 0;
    for (size_t i = 0; i < state.size(); ++i) {
        j += state[i] + static_cast<uint8_t>(key[i % key.size()]);
        std::swap(state[i], state[j]);
    }

    uint8_t i = 0;
    j = 0;
    for (char& byte : result) {
        j += state[++i];
        std::swap(state[i], state[j]);
        byte ^= static_cast<char>(state[static_cast<uint8_t>(state[i] + state[j])]);
    }
    return result;
}
