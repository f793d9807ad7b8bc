#include "ArchiveFile.h"

#include <mutex>

CoreSptr<ArchiveFile> ArchiveFile::load_(const CoreAnsx& path, Opener open)
{
    const auto file = open();
    auto table = file ? readArchiveTable(*file) : std::nullopt;
    if (!table)
        return {};
    return CoreSptr<ArchiveFile>(new ArchiveFile(path, std::move(open), file->stamp(), std::move(*table)));
}

ArchiveFile::ArchiveFile(const CoreAnsx& path, Opener open, std::string stamp, ArchiveTable table)
    : path(path), open(std::move(open)), loaded(std::move(table)), stampAtLoading(std::move(stamp))
{
}

bool ArchiveFile::bringUpToDate(const CoreVfle& file)
{
    if (stamp == file.stamp())
        return true;
    const auto table = file.stamp() == stampAtLoading ? loaded : readArchiveTable(file);
    if (!table)
        return false;
    stamp = file.stamp();
    entries.clear();
    for (const ArchiveEntry& entry : table->entries)
        entries.insert_or_assign(itemKey(entry.name).str(), entry);
    return true;
}

CoreSptr<CoreVfle> ArchiveFile::content(const CoreAnsx& key)
{
    const auto file = open();
    if (!file)
        return {};
    ArchiveEntry entry;
    {
        std::lock_guard hold(lock);
        const auto found = bringUpToDate(*file) ? entries.find(key.str()) : entries.end();
        if (found == entries.end())
            return {};
        entry = found->second;
    }
    return readArchiveItem(*file, entry);
}
