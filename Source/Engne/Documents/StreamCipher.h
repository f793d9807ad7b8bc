#pragma once

#include <string>
#include <string_view>

// Enciphers bytes with a key stream (RC4), or deciphers them again. That only hides data from a casual look.
std::string withKeyStream(std::string_view bytes, std::string_view key);
