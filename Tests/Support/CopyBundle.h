#pragma once

#include <filesystem>

// Copies a plug-in bundle, and tries again when that fails: another test may run the same bundle at this
// moment, which replaces files of the bundle's cache.
inline void copyBundle(const std::filesystem::path& from, const std::filesystem::path& to)
{
    using std::filesystem::copy_options;
    for (int tries = 20; tries > 0; --tries)
        try {
            return std::filesystem::copy(from, to,
                                         copy_options::recursive | copy_options::overwrite_existing);
        } catch (const std::filesystem::filesystem_error&) {
            if (tries == 1)
                throw;
        }
}
