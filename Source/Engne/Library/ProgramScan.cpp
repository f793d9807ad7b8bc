#include "ProgramScan.h"

#include "CoreButl.h"
#include "CoreFsys.h"
#include "CoreHutl.h"
#include "CoreLog_.h"
#include "Files.h"

namespace {

// Found programs by their names in upper case; those in archives have the archive as their folder.
using Found = std::set<CoreAnsx>;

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

// A program can't be chosen when an earlier folder has one of its name.
void findPrograms(const CoreAnsx& folder, Found& found)
{
    Found here;
    for (const char* extension : {CoreButl::sCextxml, CoreButl::sCextv2p})
        for (const CoreAnsx& name : filesIn(folder, extension)) {
            const CoreAnsx key = CoreButl::setfx(name, "").UpperCase();
            if (found.contains(key))
                CoreLog_::loger(folder + name + " is hidden: another folder has a program of that name", 1);
            here.insert(key);
        }
    found.merge(here);
}

void findArchived(const CoreAnsx& folder, Found& found)
{
    for (const CoreAnsx& archive : loggedFilesIn(folder, CoreButl::sCextv2s, "VELTASUBPATH")) {
        std::vector<CoreAnsx> items;
        CoreFsys::getin(folder + archive, CoreButl::sCextv2p, items);
        for (const CoreAnsx& item : items)
            found.insert((archive + "/" + item).UpperCase());
    }
}

void findPlugins(const CoreAnsx& folder, Found& found)
{
    for (const CoreAnsx& name : loggedFilesIn(folder, CoreButl::sCextxml, "VELTAPLUGINSUBPATH"))
        found.insert(CoreButl::setfx(name.UpperCase(), pluginExtension));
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
            findPlugins(CoreButl::ffpen(dataPath + setup.veltaPluginSubPath), found);
    };
    scan(setup.dataPath);
    for (const CoreAnsx& dataPath : setup.moreDataPaths)
        if (dataPath != setup.dataPath)
            scan(dataPath);
    if (setup.veltaPluginPath != "0")
        findPlugins(CoreButl::ffpen(setup.veltaPluginPath), found);

    std::vector<ProgramEntry> programs;
    CoreAnsx previous;
    for (const CoreAnsx& key : found) {
        const CoreAnsx file = CoreButl::getfn(key, false);
        const CoreAnsx folder = CoreButl::getpt(key);
        if (file != previous && file != CoreButl::sCnull && !knownNames.contains(fileKey(programName(file))))
            programs.push_back({.file = file, .vectorSubPath = folder == "" ? "0" : folder});
        previous = file;
    }
    return programs;
}
