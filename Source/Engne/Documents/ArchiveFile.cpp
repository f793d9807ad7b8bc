#include "ArchiveFile.h"

#include "CoreButl.h"

#include <mutex>

CoreAnsx itemKey(const CoreAnsx& name)
{
    return CoreButl::ffpen(name.Trim().UpperCase());
}

CoreSptr<ArchiveFile> ArchiveFile::load_(const CoreAnsx& path, Opener open)
{
    const auto file = open();
    auto table = file ? readArchiveTable(*file) : std::nullopt;
    if (!table)
        return {};
    return CoreSptr<ArchiveFile>(new ArchiveFile(path, std::move(open), *file, std::move(*table)));
}

ArchiveFile::ArchiveFile(const CoreAnsx& path, Opener open, const CoreVfle& file, ArchiveTable table)
    : path(path), open(std::move(open)), loaded(std::move(table))
{
    remember(loaded, file);
}

void ArchiveFile::remember(const ArchiveTable& table, const CoreVfle& file)
{
    stamp = file.stamp();
    entries.clear();
    for (const ArchiveEntry& entry : table.entries)
        entries.insert_or_assign(itemKey(entry.name).str(), entry);
}

CoreSptr<CoreVfle> ArchiveFile::content(const CoreAnsx& key)
{
    const auto file = open();
    if (!file)
        return {};
    ArchiveEntry entry;
    {
        std::lock_guard hold(lock);
        if (file->stamp() != stamp) {
            const auto table = readArchiveTable(*file);
            if (!table)
                return {};
            remember(*table, *file);
        }
        const auto found = entries.find(key.str());
        if (found == entries.end())
            return {};
        entry = found->second;
    }
    return readArchiveItem(*file, entry);
}
