#pragma once

#include "CoreVfle.h"
#include "CoreXml2.h"

#include <optional>
#include <string>
#include <vector>

// How an archive is stored:
//   - a header of 44 bytes: at 0 the title "Vorlan2 ", at 35 the kind of checksum, at 36 the checksum of all
//     that follows the header, at 40 the address of the table of contents
//   - the items
//   - the table of contents, an XML document, which may be enciphered.
// Addresses are relative to the end of the header. An archive can hold 4 GB.
//
// An archive grows at its end: a new item and a new table of all items are written after the old table, then
// the header gets the new address and checksum. Bytes after the current table don't belong to the archive:
// they may come from an addition that was never finished.

enum class ArchiveChecksum : char { none, crc32, byteSum };

struct ArchiveEntry {
    CoreAnsx name;
    long address = 0;
    long size = 0;
    long packedSize = 0;    // 0: not compressed
    bool enciphered = false;
    CoreAnsx compatibility;    // this text and `target` are stored, but not used
    CoreAnsx target;

    long storedSize() const { return packedSize > 0 ? packedSize : size; }
};

struct ArchiveTable {
    std::vector<ArchiveEntry> entries;
    ArchiveChecksum checksum = ArchiveChecksum::none;
    CoreXmlm::iCserializertypes serializer = CoreXmlm::plain;
    long end = 0;    // address of the first byte after the table
};

// An item and its bytes as stored in an archive.
struct StoredItem {
    ArchiveEntry entry;
    std::string bytes;
};

// Returns an item's name for comparisons: trimmed, in upper case, with "/" between folders.
CoreAnsx itemKey(const CoreAnsx& name);

// Reads the table of contents. Returns nothing if the file is no archive, or a damaged one.
std::optional<ArchiveTable> readArchiveTable(const CoreVfle& archive);

// Returns an item's content; null if it lies outside of the archive or can't be unpacked.
CoreSptr<CoreVfle> readArchiveItem(const CoreVfle& archive, const ArchiveEntry& entry);

// Compresses and enciphers an item if required, and sets the sizes in its entry.
StoredItem storedItem(ArchiveEntry entry, std::string_view content, bool compress);

// Returns the bytes of a whole archive; nothing if it would be too large.
std::optional<std::string> writtenArchive(std::vector<StoredItem> items, ArchiveChecksum checksum,
                                          CoreXmlm::iCserializertypes serializer);

// Changes to an archive file that add or replace an item. First, `bytes` must be written at the file position
// `place`. When they are safe on disk, `headerBytes` must be written at `headerPlace`.
struct ArchiveAddition {
    long place;
    std::string bytes;
    long headerPlace;
    std::string headerBytes;
};

// Calculates the changes that add or replace an item. Returns nothing if the archive is damaged or would
// become too large, or if more than half of it would be unused.
std::optional<ArchiveAddition> archiveAddition(const CoreVfle& archive, StoredItem item,
                                               ArchiveChecksum checksum);
