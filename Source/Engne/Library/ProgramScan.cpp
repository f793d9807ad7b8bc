#include "ProgramScan.h"

#include "CoreButl.h"
#include "CoreFsys.h"
#include "CoreHutl.h"
#include "CoreLog_.h"
#include "Files.h"

#include <map>

namespace {

// The names of found programs, in upper case, and whether each program is a packed file. The name of a
// program in an archive begins with the archive: "KITS.V2S/HALL.V2P".
using Found = std::map<CoreAnsx, bool>;

CoreArry<CoreAnsx> filesIn(const CoreAnsx& folder, const CoreAnsx& extension)
{
    CoreArry<CoreAnsx> names;
    int count;
    CoreHutl::readr(folder, CoreAnsx("*") + extension, names, count, "0");
    return names;
}

CoreArry<CoreAnsx> loggedFilesIn(const CoreAnsx& folder, const CoreAnsx& extension, const char* whatFor)
{
    const auto names = filesIn(folder, extension);
    CoreLog_::debug(CoreAnsx(whatFor) + ":" + folder + "-" + CoreAnsx(static_cast<int>(names.size())) + "-*" +
                        extension,
                    0, 3);
    return names;
}

// Finds the programs in a folder. If several folders have a program of the same name, prefers packed files,
// then the folder that is searched first.
void findPrograms(const CoreAnsx& folder, Found& found)
{
    Found here;
    for (const bool packed : {false, true})
        for (const CoreAnsx& name : filesIn(folder, packed ? CoreButl::sCextv2p : CoreButl::sCextxml)) {
            const CoreAnsx key = CoreButl::setfx(name, "").UpperCase();
            if (const auto earlier = found.find(key); earlier != found.end()) {
                const bool counts = packed && !earlier->second;
                earlier->second = earlier->second || packed;
                CoreLog_::loger(folder + name +
                                    (counts ? " plays in place of another folder's program of that name"
                                            : " is hidden: another folder has a program of that name"),
                                1);
            }
            here[key] = packed;
        }
    found.merge(here);
}

void findArchived(const CoreAnsx& folder, Found& found)
{
    for (const CoreAnsx& archive : loggedFilesIn(folder, CoreButl::sCextv2s, "VELTASUBPATH")) {
        std::vector<CoreAnsx> items;
        CoreFsys::getin(folder + archive, CoreButl::sCextv2p, items);
        for (const CoreAnsx& item : items)
            found.emplace((archive + "/" + item).UpperCase(), true);
    }
}

void findMultiChain(const CoreAnsx& folder, Found& found)
{
    for (const CoreAnsx& name : loggedFilesIn(folder, CoreButl::sCextxml, "VELTAPLUGINSUBPATH"))
        found.emplace(CoreButl::setfx(name.UpperCase(), multiChainExtension), false);
}

}

std::vector<ProgramEntry> scanPrograms(const LibrarySetup& setup, const std::set<std::string>& knownNames)
{
    Found found;
    const auto scan = [&](const CoreAnsx& dataPath) {
        findPrograms(dataPath + setup.programSubPath, found);
        if (setup.veltaSubPath != "")
            findArchived(CoreButl::ffpen(dataPath + setup.veltaSubPath), found);
        if (setup.veltaPluginSubPath != "")
            findMultiChain(CoreButl::ffpen(dataPath + setup.veltaPluginSubPath), found);
    };
    scan(setup.dataPath);
    for (const CoreAnsx& dataPath : setup.moreDataPaths)
        if (dataPath != setup.dataPath)
            scan(dataPath);
    if (setup.veltaPluginPath != "0")
        findMultiChain(CoreButl::ffpen(setup.veltaPluginPath), found);

    std::vector<ProgramEntry> programs;
    CoreAnsx previous;
    for (const auto& [key, packed] : found) {
        const CoreAnsx file = withoutFolders(key);
        const CoreAnsx folder = CoreButl::getpt(key);
        if (file != previous && file != CoreButl::sCnull && !knownNames.contains(fileKey(programName(file))))
            programs.push_back({.file = file, .vectorSubPath = folder == "" ? "0" : folder});
        previous = file;
    }
    return programs;
}
