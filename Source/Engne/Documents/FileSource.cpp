/*
 * Reads complete files, either to return their bytes or to identify their content.
 */
#include "FileSource.h"

#include <sodium.h>

std::optional<std::string> wholeContent(const CoreVfle& file)
{
    // The copy has its own position, so the caller's stays where it is.
    CoreVfle whole = file;
    whole.vseek(0);
    std::string bytes = whole.rest();
    // Fewer bytes than the size mean that reading failed midway.
    if (std::ssize(bytes) < file.size())
        return {};
    return bytes;
}

std::string sourceOf(const CoreVfle& file)
{
    if (file.stampIsReliable())
        return file.stamp();

    CoreVfle whole = file;
    whole.vseek(0);
    const std::string bytes = whole.rest();
    std::string hash(crypto_generichash_BYTES, '\0');
    crypto_generichash(reinterpret_cast<unsigned char*>(hash.data()), hash.size(),
                       reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size(), nullptr, 0);
    return hash;
}
