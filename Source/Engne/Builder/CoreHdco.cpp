#include "CoreHdco.h"

#include "CoreButl.h"
#include "CoreLog_.h"
#include "CoreLutl.h"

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

void DataFiles::addit(const CoreAnsx& name, long length, const char* data)
{
    const CoreAnsx path = pathBelow(folder, name).value_or("");
    CoreLutl::crtpt(CoreButl::getpt(path));
    if (path == "" || !files.replaceFile(path, {data, static_cast<size_t>(length)}))
        throw "NOT SAVED " + name;
}
