#pragma once

#include "CoreVfle.h"
#include "CoreXml2.h"

#include <optional>
#include <string>
#include <vector>

// How an archive lies in its bytes:
//   44 bytes of header: the title "Vorlan2 " at 0, the kind of checksum at 35, the checksum of all that
//   follows the header at 36, at 40 where the table of contents starts; then the items; then the table, a
//   document.
// Places count from the end of the header. An archive can hold 4 GB.

enum class ArchiveChecksum : char { none, crc32, byteSum };

struct ArchiveEntry {
    CoreAnsx name;
    long address = 0;
    long size = 0;
    long packedSize = 0;    // 0 when it isn't compressed
    bool enciphered = false;
    CoreAnsx compatibility;    // two texts that travel with an item
    CoreAnsx target;

    long storedSize() const { return packedSize > 0 ? packedSize : size; }
};

struct ArchiveTable {
    std::vector<ArchiveEntry> entries;
    ArchiveChecksum checksum = ArchiveChecksum::none;
    CoreXmlm::iCserializertypes serializer = CoreXmlm::plain;
};

// An item as its bytes lie in an archive.
struct StoredItem {
    ArchiveEntry entry;
    std::string bytes;
};

// Nothing for what is no archive, or a damaged one.
std::optional<ArchiveTable> readArchiveTable(const CoreVfle& archive);

// Null when the archive doesn't hold what the entry says.
CoreSptr<CoreVfle> readArchiveItem(const CoreVfle& archive, const ArchiveEntry& entry);

// The entry brings name, texts and whether to encipher.
StoredItem storedItem(ArchiveEntry entry, std::string_view content, bool compress);

// The whole archive; nothing when it would be too large.
std::optional<std::string> writtenArchive(std::vector<StoredItem> items, ArchiveChecksum checksum,
                                          CoreXmlm::iCserializertypes serializer);
