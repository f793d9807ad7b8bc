#include "ProgramSummary.h"

#include "CoreButl.h"
#include "CoreFsys.h"

namespace {

CoreAnsx programKey(const CoreAnsx& path)
{
    return CoreButl::getfn(path, true).UpperCase();
}

// Finds the document in a program file, which is an archive. The document has the file's name, or else a name
// that contains it.
struct ProgramItem {
    ProgramItem(const CoreSptr<CorePool>& pool, const CoreAnsx& path) : archive(pool)
    {
        if (!archive.loada(path))
            return;
        const CoreAnsx key = programKey(path);
        for (const bool exactly : {true, false})
            for (int index = archive.llfst(); index < archive.llvcn(); ++index) {
                int candidate;
                const CoreAnsx name = archive.llvel(index, candidate).UpperCase();
                const bool matches = exactly ? CoreButl::getfn(name, true) == key : name.AnsiPos(key) > 0;
                if (matches && parses(candidate)) {
                    number = candidate;
                    return;
                }
            }
    }

    CoreNode* program() { return number < 0 ? nullptr : document.getrt()->getcd("PROGRAM"); }

    CoreFsys archive;
    int number = -1;    // number of the document in the archive; −1 if none was found
    CoreXml_ document;

private:
    bool parses(int candidate)
    {
        try {
            const CoreNode* root = document.getfc(archive.ct2as(candidate));
            return root && root->exslc("PROGRAM");
        } catch (const CoreAnsx&) {    // the item is no document, but perhaps a sound
            return false;
        }
    }
};

}

std::optional<ProgramSummary> ProgramSummary::getni(const CoreSptr<CorePool>& pool, const CoreAnsx& path)
{
    ProgramItem item(pool, path);
    const CoreNode* program = item.program();
    if (!program)
        return {};
    return ProgramSummary{
        .name = CoreNode::gtnls(program, "NAME", CoreButl::sCnull),
        .categories = {program->getls("CATEGORY"), program->getls("SUBCATEGORY1"),
                       program->getls("SUBCATEGORY2")},
        .description = CoreNode::gtnls(program, "DESCRIPTION", CoreButl::sCnull),
        .vectorFile = CoreNode::gtnls(program, "VECTORFILENAME", CoreButl::sCnull),
    };
}

bool ProgramSummary::setni(const CoreSptr<CorePool>& pool, const CoreAnsx& path, const CoreNode* changes,
                           const CoreAnsx& newPath) const
{
    ProgramItem item(pool, path);
    CoreNode* program = item.program();
    if (!program)
        return false;

    const auto set = [&](const char* key, const CoreAnsx& value) {
        program->delcn(key);
        program->addcd(CoreNode(key, value));
    };
    if (CoreNode::gtnls(program, "VECTORFILENAME", CoreButl::sCnull) == CoreButl::sCnull)
        set("VECTORFILENAME", programKey(path));
    set("NAME", name);
    set("CATEGORY", categories[0]);
    set("SUBCATEGORY1", categories[1]);
    set("SUBCATEGORY2", categories[2]);
    set("DESCRIPTION", description);
    CoreXml_::patch(changes, item.document.getrt());

    const CoreAnsx text = item.document.settc();
    item.archive.setit(item.number, text.c_str(), text.Length());
    const bool moves = newPath != "0";
    if (moves)
        item.archive.setit(item.number, CoreButl::getfn(newPath, true));
    return item.archive.savea(moves ? newPath : path, ArchiveChecksum::none, CoreXmlm::plain);
}
