#pragma once

#include <filesystem>

// Other tests may run the same bundle meanwhile, and that replaces files of its cache.
inline void copyBundle(const std::filesystem::path& from, const std::filesystem::path& to)
{
    using std::filesystem::copy_options;
    for (int tries = 20; tries > 0; --tries)
        try {
            return std::filesystem::copy(from, to, copy_options::recursive | copy_options::overwrite_existing);
        } catch (const std::filesystem::filesystem_error&) {
            if (tries == 1)
                throw;
        }
}
