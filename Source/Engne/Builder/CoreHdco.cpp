#include "CoreHdco.h"

#include "CoreLog_.h"

void CoreHdco::addit(const CoreAnsx& name, long length, const char* data)
{
    CoreFsys archive(std::make_shared<CorePool>());
    bool made;
    archive.setit(archive.crtit(made, name, true), data, length);

    const bool stored = written ? archive.appnd(path, name, ArchiveChecksum::none)
                                : archive.savea(path, ArchiveChecksum::none, CoreXmlm::plain);
    written = written || stored;
    if (!stored)
        CoreLog_::loger(CoreAnsx("COLLECTOR: ") + name + " was not written to " + path, 0);
}
