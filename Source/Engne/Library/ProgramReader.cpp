#include "ProgramReader.h"

#include "CoreButl.h"
#include "CoreLog_.h"
#include "Files.h"
#include "Latin1.h"
#include "ProgramPlace.h"
#include "XmlReader.h"

namespace {

constexpr const char* archivedCategory = "VTU";
constexpr const char* multiChainCategory = "VTP";

// Returns a path as it is spelled on disk, or `otherwise` if there is no such file.
CoreAnsx asListed(const CoreAnsx& path, const CoreAnsx& otherwise, FileFinder& finder)
{
    const std::string found = finder.listed(path);
    return found.empty() ? otherwise : CoreAnsx(fromUtf8(found));
}

CoreAnsx textInBrackets(const CoreAnsx& name)
{
    const int opening = name.AnsiPos("[");
    return name.SubString(opening + 1, name.AnsiPos("]") - opening - 1);
}

}

struct ProgramReader::Request {
    const LibrarySetup& setup;
    const ProgramEntry& entry;
    const CoreMelc& before;
    const bool categoryInBrackets;
    Reading& reading;
    CoreMelc program;

    CoreAnsx find(const CoreAnsx& subPath, const CoreAnsx& file) const
    {
        return findInDataPaths(setup, subPath, file, reading.finder);
    }

    void describe(const CoreNode& element)
    {
        program.name = element.getls("NAME");
        program.categories = setup.categoriesOf(element);
        program.description = element.getls("DESCRIPTION");
        program.vendor = element.getls("VENDOR");
    }
};

std::optional<CoreMelc> ProgramReader::read(const LibrarySetup& setup, const ProgramEntry& entry,
                                            const CoreMelc& before, bool categoryInBrackets,
                                            Reading& reading) const
try {
    Request request{setup, entry, before, categoryInBrackets, reading, {}};
    CoreMelc& program = request.program;
    program.programFile = fullFileName(setup, entry.file, overArchive, reading.finder);
    program.vectorSubPath = entry.vectorSubPath;
    program.patch = entry.patch;
    program.alternativeFile = before.alternativeFile;

    const CoreAnsx kind = programExtension(program.programFile);
    const bool done = kind == multiChainExtension  ? readDescriptor(request)
                      : kind == CoreButl::sCextv2p ? readPacked(request)
                                                   : readPlain(request);
    if (!done)
        return {};
    program.valid = true;
    if (program.name == "")
        program.name = programName(asListed(program.cachedFile, program.programFile, reading.finder));
    if (program.vectorFile == "0")
        program.vectorFile = program.programFile;
    return std::move(program);
} catch (const CoreAnsx& why) {    // the file is malformed, or memory is short
    const CoreAnsx file = fullFileName(setup, entry.file, overArchive, reading.finder);
    const CoreAnsx path = findInDataPaths(setup, setup.programSubPath, file, reading.finder);
    CoreLog_::logfl(asListed(path, file, reading.finder) + ": " + why, 1);
    return {};
}

bool ProgramReader::readDescriptor(Request& request) const
{
    CoreMelc& program = request.program;
    const CoreAnsx name = programName(program.programFile);
    CoreAnsx path = request.find(request.setup.veltaPluginSubPath, name + ".xml");
    if (path == "" && request.setup.veltaPluginPath != "0")
        path = request.setup.veltaPluginPath + name + ".xml";
    if (path == "" || request.reading.finder.listed(path) == "")
        return false;

    program.multiChain = true;
    program.name = name;
    program.programFile = withoutFolders(program.programFile);
    program.categories[0] = multiChainCategory;
    program.veltaFile = path;
    program.document = std::make_shared<CoreXml_>();
    return true;
}

// Reads a packed program. Searches the data paths, then the archive that the entry names, then the archive
// that held the slot's previous program. With `overArchive`, skips this search, as `files` has the programs.
bool ProgramReader::readPacked(Request& request) const
{
    const LibrarySetup& setup = request.setup;
    const CoreAnsx& file = request.program.programFile;
    if (overArchive)
        return unpack(request, pathBelow(setup.programSubPath, file).value_or(""), files);
    if (const CoreAnsx path = request.find(setup.programSubPath, file); path != "")
        return unpack(request, path, {});

    const CoreAnsx named = archiveOf(request.entry.vectorSubPath);
    return (named != "" && readArchived(request, request.find(setup.veltaSubPath, named))) ||
           (request.before.valid && readArchived(request, request.before.veltaFile));
}

bool ProgramReader::readArchived(Request& request, const CoreAnsx& archivePath) const
{
    Reading& reading = request.reading;
    if (archivePath == "")
        return false;
    if (reading.archivePath != archivePath) {
        reading.archive = std::make_shared<CoreFsys>(files->getpl());
        reading.archiveStamp = reading.finder.stampOf(archivePath);
        reading.archivePath = reading.archive->loada(archivePath) ? archivePath : "";
    }
    const CoreAnsx item =
        folderInArchive(request.entry.vectorSubPath) + withoutFolders(request.program.programFile);
    if (reading.archivePath == "" || !unpack(request, item, reading.archive))
        return false;

    request.program.veltaFile = archivePath;
    auto& categories = request.program.categories;
    categories = {archivedCategory, categories[0], categories[1]};
    return true;
}

bool ProgramReader::unpack(Request& request, const CoreAnsx& path, const CoreSptr<CoreFsys>& source) const
{
    CoreMelc& program = request.program;
    const CoreAnsx bareName = withoutFolders(path);
    const bool preferred = preferredFiles && preferredFiles->getit(bareName) >= 0;
    if (!preferred)
        program.source = source ? request.reading.archiveStamp : request.reading.finder.stampOf(path);
    CoreFsys packed(files->getpl());
    if (preferred ? !packed.loada(bareName, preferredFiles)
                  : !packed.loada(source ? path : request.reading.finder.existingPath(path), source))
        return false;

    const CoreAnsx relative = source ? path : request.setup.programSubPath + program.programFile;
    auto document = std::make_shared<CoreXml_>();
    const CoreNode* root = document->getfc(packed.ct2as(programItem(packed, relative)));
    const CoreNode* element = root ? root->getcd("PROGRAM") : nullptr;
    if (!element) {
        CoreLog_::logfl(path, 2);
        return false;
    }
    request.describe(*element);
    program.packed = true;
    program.vectorFile = CoreNode::gtnls(element, "VECTORFILENAME", "0");
    program.cachedFile = path;
    program.document = std::move(document);
    return true;
}

bool ProgramReader::readPlain(Request& request) const
{
    CoreMelc& program = request.program;
    auto document = std::make_shared<CoreXml_>();
    const CoreAnsx relative = pathBelow(request.setup.programSubPath, program.programFile).value_or("");
    program.cachedFile = request.find(request.setup.programSubPath, program.programFile);
    if (program.cachedFile != "") {
        program.source = request.reading.finder.stampOf(program.cachedFile);
        if (const auto text = readFile(request.reading.finder.existingPath(program.cachedFile)))
            document->getfc(fromEditor(*text));
    } else if (overArchive && files->exstf(relative)) {
        program.cachedFile = relative;
        files->getff(*document, relative);
    }
    if (!document->getrt())
        return false;

    if (const CoreNode* element = document->getrt()->getcd("PROGRAM")) {
        request.describe(*element);
    } else {
        if (!document->getrt()->getcd("SETUP")) {
            CoreLog_::logfl(program.cachedFile + ": no PROGRAM", 1);
            return false;
        }
        program.name = programName(request.entry.file);
        program.categories = request.before.categories;
        if (request.categoryInBrackets && program.name.AnsiPos("[") > 0)
            program.categories[0] = textInBrackets(program.name);
    }
    program.document = std::move(document);
    return true;
}
