#include "CorePrcsConvolution.h"
#include "CorePrcsProperties.h"
#include "ProgramEntry.h"

// Adds the text properties of the setup (folders, files and skins) and of the engine.
void CorePrcs::Properties::addSetupTexts(Table<CoreAnsx>& table)
{
    using Setup = ProcessorSetup;
    const auto inData = [](CoreAnsx Setup::*subPath) {
        return [=](P& p) { return p.setup.dataPath + p.setup.*subPath; };
    };
    const auto besideSetup = [](CoreAnsx Setup::*subPath) {
        return [=](P& p) { return p.setup.*subPath == "" ? "" : p.setup.folder + p.setup.*subPath; };
    };

    table.add({
        // Folders and files of the setup
        {Property::dataPath, always, [](P& p) { return p.setup.dataPath; }},
        {Property::setupFolder, booted, inData(&Setup::setupSubPath)},
        {Property::programFolder, booted, inData(&Setup::programSubPath)},
        {Property::vectorFolder, booted, inData(&Setup::vectorSubPath)},
        {Property::programFolderToo, always, inData(&Setup::programSubPath)},
        {Property::vectorFolderToo, always, inData(&Setup::vectorSubPath)},
        {Property::engineFolder, always, inData(&Setup::engineSubPath)},
        {Property::captureFolder, always, besideSetup(&Setup::captureSubPath)},
        {Property::modelArchive, always, besideSetup(&Setup::capturePresetSubPath)},
        {Property::setupFile, always, [](P& p) { return p.setup.path; }},
        {Property::pluginFolder, always,
         [](P& p) {
             return p.setup.veltaPluginPath == "" ? p.setup.dataPath + p.setup.veltaPluginSubPath
                                                  : p.setup.veltaPluginPath;
         }},
        {Property::addonFolder, always, [](P& p) { return p.addons.folder; }},
        {Property::stateFile, always,
         [](P& p) -> CoreAnsx {
             const Setup& setup = p.setup;
             if (setup.userPresetName == "")
                 return {};
             const CoreAnsx& folder = setup.userPresetPath == "" ? setup.folder : setup.userPresetPath;
             return CoreButl::ffpen(getev(folder + setup.userPresetSubPath + setup.userPresetName));
         }},
        {Property::libraryName, always, setup(&Setup::setupRomName)},

        // Skins
        {Property::skin, always,
         [](P& p) { return p.setup.dataPath + p.setup.skinSubPath + p.setup.skinArchiveName; },
         [](P& p, const CoreAnsx& file) { p.setup.skinName = CoreButl::getfn(file, false); }},
        {Property::skinOfProgram, free, [](P& p, const Context& at) { return p.getsk(at.index); }},
        {Property::skinName, always, [](P& p) { return p.setup.skinName; }},
        {Property::alternateSkin, always, [](P& p) { return p.setup.alternateSkinName; }},
        {Property::alternateSkinToo, always, [](P& p) { return p.setup.alternateSkinName; }},
        {Property::mergedSkin, always, entry(&P::mergeSkins)},

        // The engine and its memory
        {Property::gpuVersion, booted, [](P& p) { return p.convolution->first().getbv(); }},
        {Property::version, free, [](P&) { return CoreLog_::sCversion_; }},
        {Property::identifier, always, [](P& p) { return p.setup.magic; }},
        {Property::bootStepText, free, [](P& p) { return p.boot.shown.load().text; }},
        {Property::readBytesText, always, [](P& p) { return CoreButl::getby(p.program->streamed.bytes); }},
        {Property::memoryText, free,
         [](P& p) { return CoreButl::getby(static_cast<double>(p.services.pool->getma())); }},
        {Property::sharedMemoryText, free,
         [](P& p) { return CoreButl::getby(static_cast<double>(p.services.sharedBytes())); }},
    });
}

// The program's skins

CoreAnsx CorePrcs::getsk(int number)
try {
    const CoreAnsx program = programName(sources.library->getpf(loaded.slot));
    CoreXml_ document;
    CoreNode* root = document.getff(setup.dataPath + setup.propertySubPath + program + ".XML");
    // PROPERTY is in the root, or in the root's first child.
    const CoreNode* parent = root && !root->getcd("PROPERTY") ? root->getcd() : root;
    const CoreNode* properties = parent ? parent->getcd("PROPERTY") : nullptr;
    const CoreAnsx key = CoreAnsx("SKIN") + number;
    return properties && properties->getcd(key) ? properties->getls(key) : setup.skinBodyName;
} catch (const CoreAnsx&) {    // a malformed document
    return setup.skinBodyName;
}

short CorePrcs::maxsk(short start)
{
    while (getsk(start) != setup.skinBodyName)
        ++start;
    return start;
}
