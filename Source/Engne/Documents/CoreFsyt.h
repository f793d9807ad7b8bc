#pragma once

#include "CoreFsys.h"
#include "ServerLink.h"

// A file system whose files lie with the server when there is a link to one, and here otherwise.
class CoreFsyt : public CoreFsys {
public:
    CoreFsyt(CoreSptr<CorePool> pool, CoreAnsx dataFolder, CoreSptr<ServerLink> link)
        : CoreFsys(std::move(pool), std::move(dataFolder)), link(std::move(link))
    {
    }

protected:
    CoreSptr<CoreVfle> openFile(const CoreAnsx& path) override
    {
        if (!link)
            return CoreFsys::openFile(path);
        std::string content;
        return link->getfc(path, content) ? std::make_shared<CoreVfle>(std::move(content)) : nullptr;
    }

private:
    const CoreSptr<ServerLink> link;
};
