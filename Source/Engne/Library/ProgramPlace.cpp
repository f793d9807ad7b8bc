#include "ProgramPlace.h"

#include "CoreButl.h"

CoreAnsx findInDataPaths(const LibrarySetup& setup, const CoreAnsx& subPath, const CoreAnsx& file,
                         FileFinder& finder)
{
    const auto relative = pathBelow(subPath, file);
    if (!relative)
        return {};
    const auto exists = [&](const CoreAnsx& path) { return finder.listed(path) != ""; };
    if (exists(setup.dataPath + *relative))
        return setup.dataPath + *relative;
    for (const CoreAnsx& dataPath : setup.moreDataPaths)
        if (exists(dataPath + *relative))
            return dataPath + *relative;
    return {};
}

CoreAnsx fullFileName(const LibrarySetup& setup, const CoreAnsx& file, bool overArchive, FileFinder& finder)
{
    const auto exists = [&](const CoreAnsx& name) {
        return findInDataPaths(setup, setup.programSubPath, name, finder) != "";
    };
    if (programExtension(file) != "" || (CoreButl::getfx(file) != "" && exists(file)))
        return file;
    return file + (overArchive || exists(file + ".v2p") ? ".v2p" : ".xml");
}

ProgramPlace placeOf(const LibrarySetup& setup, const CoreAnsx& programFile, const CoreAnsx& vectorSubPath,
                     FileFinder& finder)
{
    if (const CoreAnsx file = findInDataPaths(setup, setup.programSubPath, programFile, finder); file != "")
        return {file, {}};
    const CoreAnsx archive = archiveOf(vectorSubPath);
    if (archive == "" || programExtension(programFile) != CoreButl::sCextv2p)
        return {};
    return {findInDataPaths(setup, setup.veltaSubPath, archive, finder),
            folderInArchive(vectorSubPath) + withoutFolders(programFile)};
}

int programItem(const CoreFsys& packed, const CoreAnsx& programFile)
{
    const CoreAnsx item = CoreButl::setfx(programFile, CoreButl::sCextxml);
    if (const int exact = packed.getit(item); exact >= 0)
        return exact;
    const std::string name = fileKey(withoutFolders(item));
    for (int other = 0; other < packed.llvcn(); ++other)
        if (int same; fileKey(withoutFolders(packed.llvel(other, same))) == name)
            return same;
    return packed.llvcn() == 1 ? 0 : -1;
}
