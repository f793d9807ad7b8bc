#include "ProgramEntry.h"

#include "CoreButl.h"

#include <algorithm>

namespace {

const CoreAnsx archiveEnd = CoreButl::sCextv2s;
constexpr int extensionLength = 4;

}

CoreAnsx programExtension(const CoreAnsx& file)
{
    constexpr std::string_view known[] = {CoreButl::sCextxml, CoreButl::sCextv2p, multiChainExtension};
    const CoreAnsx end = file.SubString(file.Length() - extensionLength + 1, extensionLength).UpperCase();
    return std::ranges::find(known, std::string_view(end)) == std::end(known) ? CoreAnsx() : end;
}

CoreAnsx withoutProgramExtension(const CoreAnsx& file)
{
    return programExtension(file) == CoreAnsx() ? file : file.SubString(1, file.Length() - extensionLength);
}

CoreAnsx withoutFolders(const CoreAnsx& file)
{
    return file.str().substr(CoreButl::getpt(file).Length());
}

CoreAnsx programName(const CoreAnsx& file)
{
    return withoutProgramExtension(withoutFolders(file));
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
