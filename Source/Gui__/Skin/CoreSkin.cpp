#include "CoreSkin.h"

#include "CoreButl.h"
#include "CoreHutl.h"
#include "Files.h"
#include "SkinSections.h"

namespace {

// Loads the archive `path` from `source`, the instance's files, and adds its items to `files`. In `source`,
// the archive's name is its path below the data folder. Returns false if the archive can't be loaded.
bool loadFrom(const CoreSptr<CoreFsys>& source, const CoreAnsx& path, CoreFsys& files)
{
    if (!source)
        return false;
    const std::string folder = CoreButl::ffpen(source->getdt()).str();
    const std::string whole = CoreButl::ffpen(path).str();
    return files.loada(whole.starts_with(folder) ? whole.substr(folder.size()) : whole, source);
}

void mergeText(const CoreAnsx& text, CoreXml_& document)
{
    CoreXml_ more;
    CoreXml_::patch(more.getfc(text), document.getrt());
}

void mergeArchive(const CoreAnsx& path, CoreFsys& files, CoreXml_& document)
{
    files.loada(path);
    CoreFsys archive(files.getpl());
    archive.loada(path);
    if (const int item = archive.getit(CoreSkin::sCskinromname); item >= 0)
        mergeText(archive.ct2as(item), document);
}

void mergeFolder(const CoreAnsx& folder, CoreFsys& files, CoreXml_& document)
{
    CoreArry<CoreAnsx> names;
    int count = 0;
    CoreHutl::readr(folder, "*", names, count, "0");
    for (const CoreAnsx& name : names) {
        const CoreAnsx path = folder + CoreSkin::sCpathseparator + name;
        if (name.UpperCase() == CoreSkin::sCskinromname)
            mergeText(CoreButl::getas(path), document);
        else
            files.addit(name, path, false);
    }
}

}

CoreSkin::CoreSkin(CoreSptr<CorePool> pool, const CoreAnsx& folder, CoreSptr<CoreFsys> instanceFiles,
                   const CoreSptr<CorePtcx>& patches, const CoreAnsx& alternative,
                   const CoreArry<CoreAnsx>* further)
    : files(std::make_shared<CoreFsys>(std::move(pool), folder + sCpathseparator))
{
    if (isArchive(folder)) {
        if (files->exstf("", alternative))
            files->loada(alternative);
        else if (!loadFrom(instanceFiles, folder, *files))
            files->loada(folder);
    }

    bool found;
    const CoreAnsx text = files->getas(sCskinromname, found);
    if (found) {
        document.getfc(text);
        if (patches)
            patches->patch(document, sCpatchkey);
        if (further)
            for (const CoreAnsx& place : *further)
                isArchive(place) ? mergeArchive(place, *files, document)
                                 : mergeFolder(place, *files, document);
    }

    readElements();
}

CoreSkin::CoreSkin(CoreSptr<CorePool> pool) : files(std::make_shared<CoreFsys>(std::move(pool)))
{
    readElements();
}

void CoreSkin::readElements()
{
    const SkinElement skin = SkinElement(document.getrt())["SKIN"];
    buttonList = skin.has("BUTTONS");
    readPanel(skin, elements);
}

void readPanel(SkinElement skin, CoreSkel& panel)
{
    for (const auto read : {readFonts, readGlobal, readAddOns, readSliders, readPads, readProgramButtons,
                            readExtraButtons, readInterfaces, readMeters, readScrews})
        read(skin, panel);
}

CoreAnsx CoreSkin::getfn(const CoreAnsx& name)
{
    return name == CoreButl::sCnull ? "0" : name;
}

CoreAnsx CoreSkin::getfn(short font, short file) const
{
    return getfn(elements.model->fonts[font].files[file]);
}
