#pragma once

#include "ArchiveFormat.h"
#include "CoreSmph.h"

#include <functional>
#include <unordered_map>

// An archive that items come from. It is opened for each read, and its table is read again when the file was
// changed.
class ArchiveFile {
public:
    using Opener = std::function<CoreSptr<CoreVfle>()>;

    // Null when it is no archive, or a damaged one.
    static CoreSptr<ArchiveFile> load_(const CoreAnsx& path, Opener open);

    const CoreAnsx path;
    const ArchiveTable& atLoading() const { return loaded; }
    CoreSptr<CoreVfle> content(const CoreAnsx& key);    // of an item as it stands there now, or null

private:
    ArchiveFile(const CoreAnsx& path, Opener open, std::string stamp, ArchiveTable table);
    // False for an archive that was damaged since.
    bool bringUpToDate(const CoreVfle& file);

    const Opener open;
    const ArchiveTable loaded;
    const std::string stampAtLoading;
    CoreSmph lock;                       // guards what follows
    std::optional<std::string> stamp;    // of the file that `entries` tells of; none yet
    std::unordered_map<std::string, ArchiveEntry> entries;
};
