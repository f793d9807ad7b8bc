#pragma once

#include "ArchiveFormat.h"
#include "CoreSmph.h"

#include <functional>
#include <unordered_map>

// An archive that items are read from. Each read opens the file, and reads its table of contents again if the
// file has changed.
class ArchiveFile {
public:
    using Opener = std::function<CoreSptr<CoreVfle>()>;

    // Returns null if the file is no archive, or a damaged one.
    static CoreSptr<ArchiveFile> load_(const CoreAnsx& path, Opener open);

    const CoreAnsx path;
    const ArchiveTable& atLoading() const { return loaded; }
    CoreSptr<CoreVfle> content(const CoreAnsx& key);    // returns null if the archive has no such item now

private:
    ArchiveFile(const CoreAnsx& path, Opener open, std::string stamp, ArchiveTable table);
    // Reads the table again if the file has changed. Returns false if the archive is damaged.
    bool bringUpToDate(const CoreVfle& file);

    const Opener open;
    const ArchiveTable loaded;
    const std::string stampAtLoading;
    CoreSmph lock;    // guards the members below
    // Stamp of the file when `entries` was read; nothing before the first read.
    std::optional<std::string> stamp;
    std::unordered_map<std::string, ArchiveEntry> entries;
};
