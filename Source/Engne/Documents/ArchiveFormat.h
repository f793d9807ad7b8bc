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
//
// An archive grows at its end: behind the old table come the new item and a table of all items, then the
// header turns to that one. What lies behind the table is an addition that was never finished, and no part of
// it.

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
    long end = 0;    // the first place behind it
};

// An item as its bytes lie in an archive.
struct StoredItem {
    ArchiveEntry entry;
    std::string bytes;
};

// An item's name as it is looked up: trimmed, in upper case, with "/" between folders.
CoreAnsx itemKey(const CoreAnsx& name);

// Nothing for what is no archive, or a damaged one.
std::optional<ArchiveTable> readArchiveTable(const CoreVfle& archive);

// Null when the archive doesn't hold what the entry says.
CoreSptr<CoreVfle> readArchiveItem(const CoreVfle& archive, const ArchiveEntry& entry);

// The entry brings name, texts and whether to encipher.
StoredItem storedItem(ArchiveEntry entry, std::string_view content, bool compress);

// The whole archive; nothing when it would be too large.
std::optional<std::string> writtenArchive(std::vector<StoredItem> items, ArchiveChecksum checksum,
                                          CoreXmlm::iCserializertypes serializer);

// What to write, and where, to add an item or to replace the one of its name. The header's part comes last,
// when the rest is safe on disk.
struct ArchiveAddition {
    long place;
    std::string bytes;
    long headerPlace;
    std::string headerBytes;
};

// Nothing when the archive is damaged, would be too large, or would be dead bytes for more than a half.
std::optional<ArchiveAddition> archiveAddition(const CoreVfle& archive, StoredItem item,
                                               ArchiveChecksum checksum);
