#include "ArchiveFormat.h"

#include "CoreButl.h"
#include "Deployment.h"
#include "FileSource.h"
#include "StreamCipher.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <libdeflate.h>
#include <snappy.h>

namespace {

constexpr std::string_view title = "Vorlan2 ";
constexpr long headerSize = 44;

// Size limit of a table in bytes, enough for 150,000 items.
constexpr size_t largestTable = 32 << 20;

struct Header {
    char title[8];
    char unused[27];
    ArchiveChecksum checksumKind;
    uint32_t checksum;
    uint32_t tableAddress;
};
static_assert(sizeof(Header) == headerSize);

class Checksum {
public:
    explicit Checksum(ArchiveChecksum kind) : kind(kind) {}
    void add(std::string_view bytes)
    {
        if (kind == ArchiveChecksum::crc32)
            value = libdeflate_crc32(value, bytes.data(), bytes.size());
        else if (kind == ArchiveChecksum::byteSum)
            for (const unsigned char byte : bytes)
                value += byte;
    }
    uint32_t value = 0;

private:
    const ArchiveChecksum kind;
};

// Adds to the checksum the bytes from the archive's read position up to the address `place`.
void addUpTo(long place, CoreVfle& archive, Checksum& sum)
{
    std::string piece(1 << 18, '\0');
    while (const long count = archive.vread(
               piece.data(), std::min(static_cast<long>(piece.size()), headerSize + place - archive.vtell())))
        sum.add(std::string_view(piece.data(), count));
}

// Accepts a checksum of the bytes up to the table's end or up to the file's end: other programs may include
// the bytes after the table.
bool checksumHolds(CoreVfle archive, const Header& header, long end)
{
    if (header.checksumKind == ArchiveChecksum::none)
        return true;
    Checksum sum(header.checksumKind);
    archive.vseek(headerSize);
    addUpTo(end, archive, sum);
    if (sum.value != header.checksum)
        addUpTo(archive.size() - headerSize, archive, sum);
    return sum.value == header.checksum;
}

std::string enciphered(std::string_view bytes)
{
    return withKeyStream(bytes, Deployment::settings().archiveKey);
}

long readLong(const CoreNode& item, const char* name)
{
    const double number = item.getld(name);
    return number >= 0 && number <= UINT32_MAX ? static_cast<long>(number) : -1;
}

std::vector<ArchiveEntry> entriesOf(const CoreNode& table, long itemBytes)
{
    std::vector<ArchiveEntry> entries;
    for (const CoreNode& item : table.getcn()) {
        ArchiveEntry entry;
        entry.name = item.getls("ENTRY");
        entry.address = readLong(item, "ADDRESS");
        entry.size = readLong(item, "DIM");
        entry.packedSize = readLong(item, "COMPDIM");
        entry.enciphered = item.getlb("CRYPTED");
        entry.compatibility = item.getls("COMPATIBILITY");
        entry.target = item.getls("TARGET");
        const bool inside = entry.address >= 0 && entry.size >= 0 && entry.packedSize >= 0 &&
                            entry.address + entry.storedSize() <= itemBytes;
        if (!inside || entry.name == "")
            throw CoreAnsx("Damaged table of contents");
        entries.push_back(std::move(entry));
    }
    return entries;
}

CoreNode nodeOf(const ArchiveEntry& entry)
{
    CoreNode item("ITEM");
    CoreNode::stlf_(item, "ENTRY", entry.name);
    CoreNode::stlf_(item, "ADDRESS", entry.address);
    CoreNode::stlf_(item, "DIM", entry.size);
    CoreNode::stlf_(item, "CRYPTED", entry.enciphered);
    CoreNode::stlf_(item, "COMPATIBILITY", entry.compatibility);
    CoreNode::stlf_(item, "TARGET", entry.target);
    CoreNode::stlf_(item, "COMPDIM", entry.packedSize);
    return item;
}

std::string tableOf(const std::vector<ArchiveEntry>& entries, CoreXmlm::iCserializertypes serializer)
{
    CoreNode table("TOC");
    for (const ArchiveEntry& entry : entries)
        table.addcd(nodeOf(entry));
    CoreNode root("ROOT");
    root.addcd(std::move(table));
    const auto document = CoreXmlm::make(serializer);
    document->setrt(std::move(root));
    return document->settc().str();
}

// Returns an upper limit for an item's unpacked size. A damaged item may claim more.
size_t mostFrom(size_t packedSize)
{
    return 64 + packedSize * 22;
}

}

CoreAnsx itemKey(const CoreAnsx& name)
{
    return CoreButl::ffpen(name.Trim().UpperCase());
}

std::optional<ArchiveTable> readArchiveTable(const CoreVfle& file)
{
    CoreVfle archive = file;
    Header header;
    archive.vseek(0);
    if (archive.vread(&header, headerSize) != headerSize ||
        std::string_view(header.title, sizeof header.title) != title ||
        header.checksumKind > ArchiveChecksum::byteSum || header.checksumKind < ArchiveChecksum::none ||
        header.tableAddress > archive.size() - headerSize)
        return {};

    const long tableSize = std::min<long>(archive.size() - headerSize - header.tableAddress, largestTable);
    const CoreAnsx text = archive.part(headerSize + header.tableAddress, tableSize)->rest();
    ArchiveTable table{.checksum = header.checksumKind, .serializer = CoreXmlm::typeOf(text)};
    try {
        const std::string plain = CoreXmlm::plainText(text).str();
        constexpr std::string_view lastTag = "</TOC>";
        const size_t last = plain.find(lastTag);
        const size_t behind = last == plain.npos ? 0 : plain.size() - last - lastTag.size();
        table.end = header.tableAddress + tableSize - static_cast<long>(behind);

        CoreXml_ document;
        const CoreNode* root = document.getfc(plain.substr(0, plain.size() - behind));
        const CoreNode* top = root ? root->getcd("TOC") : nullptr;
        if (!top || !checksumHolds(archive, header, table.end))
            return {};
        table.entries = entriesOf(*top, header.tableAddress);
    } catch (const CoreAnsx&) {
        return {};
    }
    return table;
}

CoreSptr<CoreVfle> readArchiveItem(const CoreVfle& archive, const ArchiveEntry& entry)
{
    const auto stored = archive.part(headerSize + entry.address, entry.storedSize());
    if (!stored || (!entry.enciphered && entry.packedSize == 0))
        return stored;

    auto bytes = wholeContent(*stored);
    if (!bytes)
        return {};
    if (entry.enciphered)
        bytes = enciphered(*bytes);
    if (entry.packedSize > 0) {
        size_t size = 0;
        const bool credible = snappy::GetUncompressedLength(bytes->data(), bytes->size(), &size) &&
                              static_cast<long>(size) == entry.size && size <= mostFrom(bytes->size());
        std::string unpacked(credible ? size : 0, '\0');
        if (!credible || !snappy::RawUncompress(bytes->data(), bytes->size(), unpacked.data()))
            return {};
        bytes = std::move(unpacked);
    }
    return std::make_shared<CoreVfle>(std::move(*bytes));
}

StoredItem storedItem(ArchiveEntry entry, std::string_view content, bool compress)
{
    StoredItem item{std::move(entry), {}};
    item.entry.size = static_cast<long>(content.size());
    item.entry.packedSize = 0;
    if (compress) {
        snappy::Compress(content.data(), content.size(), &item.bytes);
        if (item.bytes.size() < content.size())
            item.entry.packedSize = static_cast<long>(item.bytes.size());
    }
    if (item.entry.packedSize == 0)
        item.bytes = content;
    if (item.entry.enciphered)
        item.bytes = enciphered(item.bytes);
    return item;
}

std::optional<std::string> writtenArchive(std::vector<StoredItem> items, ArchiveChecksum checksum,
                                          CoreXmlm::iCserializertypes serializer)
{
    std::string archive(headerSize, '\0');
    std::vector<ArchiveEntry> entries;
    for (StoredItem& item : items) {
        item.entry.address = static_cast<long>(archive.size()) - headerSize;
        archive += item.bytes;
        item.bytes = {};
        entries.push_back(std::move(item.entry));
    }
    const size_t tableAddress = archive.size() - headerSize;
    const std::string table = tableOf(entries, serializer);
    archive += table;
    if (tableAddress > UINT32_MAX || table.size() > largestTable)
        return {};

    Checksum sum(checksum);
    sum.add(std::string_view(archive).substr(headerSize));
    Header header{};
    title.copy(header.title, sizeof header.title);
    header.checksumKind = checksum;
    header.checksum = sum.value;
    header.tableAddress = static_cast<uint32_t>(tableAddress);
    std::memcpy(archive.data(), &header, headerSize);
    return archive;
}

std::optional<ArchiveAddition> archiveAddition(const CoreVfle& archive, StoredItem item,
                                               ArchiveChecksum checksum)
{
    auto table = readArchiveTable(archive);
    if (!table)
        return {};
    std::erase_if(table->entries,
                  [&](const ArchiveEntry& entry) { return itemKey(entry.name) == itemKey(item.entry.name); });
    item.entry.address = table->end;
    table->entries.push_back(item.entry);

    const long tableAddress = table->end + static_cast<long>(item.bytes.size());
    const std::string newTable = tableOf(table->entries, table->serializer);
    const long end = tableAddress + static_cast<long>(newTable.size());
    long inUse = static_cast<long>(newTable.size());
    for (const ArchiveEntry& entry : table->entries)
        inUse += entry.storedSize();
    if (tableAddress > UINT32_MAX || newTable.size() > largestTable || end > 2 * inUse)
        return {};

    Checksum sum(checksum);
    if (checksum != ArchiveChecksum::none) {
        CoreVfle old = archive;
        old.vseek(headerSize);
        addUpTo(table->end, old, sum);
        if (old.vtell() < headerSize + table->end)    // a part can't be read
            return {};
    }
    sum.add(item.bytes);
    sum.add(newTable);
    const Header header{
        .checksumKind = checksum, .checksum = sum.value, .tableAddress = static_cast<uint32_t>(tableAddress)};
    constexpr long changed = offsetof(Header, checksumKind);
    return ArchiveAddition{
        headerSize + table->end, item.bytes + newTable, changed,
        std::string(reinterpret_cast<const char*>(&header) + changed, headerSize - changed)};
}
