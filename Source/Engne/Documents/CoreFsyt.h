#pragma once

#include "CoreFsys.h"
#include "ServerLink.h"

#include <mutex>
#include <unordered_map>

// A file system that reads files from the server while there is a link to it. Fetched files stay in memory,
// because an archive is opened again for each item that is read.
class CoreFsyt : public CoreFsys {
public:
    CoreFsyt(CoreSptr<CorePool> pool, CoreAnsx dataFolder, CoreSptr<ServerLink> link)
        : CoreFsys(std::move(pool), std::move(dataFolder)), link(std::move(link))
    {
    }

protected:
    CoreSptr<CoreVfle> openFile(const CoreAnsx& path) override
    {
        if (!link || !link->iscst())
            return CoreFsys::openFile(path);

        std::lock_guard hold(fetching);    // prevents two threads from fetching the same file
        const auto kept = fetched.find(path.str());
        if (kept != fetched.end())
            return std::make_shared<CoreVfle>(kept->second);
        std::string content;
        if (!link->getfc(path, content))
            return {};
        const CoreVfle& file = fetched.emplace(path.str(), std::move(content)).first->second;
        return std::make_shared<CoreVfle>(file);    // the copy has its own read position
    }

private:
    const CoreSptr<ServerLink> link;
    CoreSmph fetching;
    std::unordered_map<std::string, CoreVfle> fetched;
};
