#pragma once

#include "CoreFsys.h"
#include "ServerLink.h"

#include <mutex>
#include <unordered_map>

// A file system that reads plain files from the server while there is a link. It keeps these files in memory,
// as an archive is opened again for each of its items.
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

        std::lock_guard hold(fetching);    // prevents that two threads fetch the same file
        const auto kept = fetched.find(path.str());
        if (kept != fetched.end())
            return std::make_shared<CoreVfle>(kept->second);
        std::string content;
        if (!link->getfc(path, content))
            return {};
        const CoreVfle& file = fetched.emplace(path.str(), std::move(content)).first->second;
        return std::make_shared<CoreVfle>(file);    // the copy has a position of its own
    }

private:
    const CoreSptr<ServerLink> link;
    CoreSmph fetching;
    std::unordered_map<std::string, CoreVfle> fetched;
};
