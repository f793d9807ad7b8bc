#include "ProgramEntry.h"

#include "CoreButl.h"

#include <algorithm>

namespace {

const CoreAnsx archiveEnd = CoreButl::sCextv2s;

}

CoreAnsx programExtension(const CoreAnsx& file)
{
    const CoreAnsx extension = CoreButl::getfx(file);
    const auto known = {CoreButl::sCextxml, CoreButl::sCextv2p, pluginExtension};
    return std::ranges::any_of(known, [&](auto name) { return extension == name; }) ? extension : CoreAnsx();
}

CoreAnsx withoutProgramExtension(const CoreAnsx& file)
{
    return programExtension(file) == "" ? file : CoreButl::setfx(file, "");
}

CoreAnsx programName(const CoreAnsx& file)
{
    return withoutProgramExtension(CoreButl::getfn(file, false));
}

CoreAnsx archiveOf(const CoreAnsx& vectorSubPath)
{
    const int end = vectorSubPath.UpperCase().AnsiPos(archiveEnd);
    return end == 0 ? CoreAnsx() : (vectorSubPath.SubString(1, end - 1) + archiveEnd).Trim();
}

CoreAnsx folderInArchive(const CoreAnsx& vectorSubPath)
{
    const int end = vectorSubPath.UpperCase().AnsiPos(archiveEnd + "/");
    return end == 0 ? CoreAnsx() : vectorSubPath.str().substr(end + archiveEnd.Length());
}
