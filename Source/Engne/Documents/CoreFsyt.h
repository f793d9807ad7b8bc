#pragma once

#include "CoreFsys.h"
#include "ServerLink.h"

#include <mutex>
#include <unordered_map>

// A file system whose files lie with the server while there is a link to one, and here otherwise. It keeps
// what it has fetched: an archive is opened for each of its items.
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

        std::lock_guard hold(fetching);    // so that nobody fetches a file that is on its way
        const auto kept = fetched.find(path.str());
        if (kept != fetched.end())
            return std::make_shared<CoreVfle>(kept->second);
        std::string content;
        if (!link->getfc(path, content))
            return {};
        const CoreVfle& file = fetched.emplace(path.str(), std::move(content)).first->second;
        return std::make_shared<CoreVfle>(file);    // with a position of its own
    }

private:
    const CoreSptr<ServerLink> link;
    CoreSmph fetching;
    std::unordered_map<std::string, CoreVfle> fetched;
};
