#pragma once

#include <string>
#include <string_view>

// Bytes combined with a key stream (RC4): applied again, they are back. It hides data from a casual look, no
// more.
std::string withKeyStream(std::string_view bytes, std::string_view key);
