#include "CorePrcsProperties.h"

// What the setup says of folders, files and skins, and what the engine says of itself.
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
        {72, always, [](P& p) { return p.setup.dataPath; }},
        {15, booted, inData(&Setup::setupSubPath)},
        {16, booted, inData(&Setup::programSubPath)},
        {17, booted, inData(&Setup::vectorSubPath)},
        {101, always, inData(&Setup::programSubPath)},
        {102, always, inData(&Setup::vectorSubPath)},
        {418, always, inData(&Setup::engineSubPath)},
        {423, always, besideSetup(&Setup::captureSubPath)},
        {426, always, besideSetup(&Setup::capturePresetSubPath)},
        {359, always, [](P& p) { return p.setup.path; }},
        {368, always,
         [](P& p) {
             return p.setup.veltaPluginPath == "" ? p.setup.dataPath + p.setup.veltaPluginSubPath
                                                  : p.setup.veltaPluginPath;
         }},
        {493, always, [](P& p) { return p.addons.folder; }},
        {497, always,
         [](P& p) -> CoreAnsx {
             const Setup& setup = p.setup;
             if (setup.userPresetName == "")
                 return {};
             const CoreAnsx& folder = setup.userPresetPath == "" ? setup.folder : setup.userPresetPath;
             return CoreButl::ffpen(getev(folder + setup.userPresetSubPath + setup.userPresetName));
         }},
        {18, always, setup(&Setup::setupRomName)},

        // Skins
        {62, always, [](P& p) { return p.setup.dataPath + p.setup.skinSubPath + p.setup.skinArchiveName; },
         [](P& p, const CoreAnsx& file) { p.setup.skinName = CoreButl::getfn(file, false); }},
        {267, free, [](P& p, const At& at) { return p.getsk(at.index); }},
        {310, always, [](P& p) { return p.setup.skinName; }},
        {291, always, [](P& p) { return p.setup.alternateSkinName; }},
        {293, always, [](P& p) { return p.setup.alternateSkinName; }},
        {313, always, entry(&P::mergeSkins)},

        // The engine and its memory
        {40, booted, [](P& p) { return p.convolution.work().engine->getbv(); }},
        {47, free, [](P&) { return CoreLog_::sCversion_; }},
        {77, always, [](P& p) { return p.setup.magic; }},
        {145, always, [](P& p) { return p.boot.shown.text; }},
        {5, always, [](P& p) { return CoreButl::getby(p.program->streamed.bytes); }},
        {85, free, [](P& p) { return CoreButl::getby(static_cast<double>(p.services.pool->getma())); }},
        {257, free, [](P& p) { return CoreButl::getby(static_cast<double>(p.sharedBytes())); }},
    });
}

// What stands behind them

CoreAnsx CorePrcs::getsk(int number)
try {
    const CoreAnsx program = CoreButl::getfn(sources.library->getpf(loaded.slot), true);
    CoreXml_ document;
    CoreNode* root = document.getff(setup.dataPath + setup.propertySubPath + program + ".XML");
    const CoreNode* parent = root && !root->getcd("PROPERTY") ? root->getcd() : root;    // of any name
    const CoreNode* properties = parent ? parent->getcd("PROPERTY") : nullptr;
    const CoreAnsx key = CoreAnsx("SKIN") + number;
    return properties && properties->getcd(key) ? properties->getls(key) : setup.skinBodyName;
} catch (const CoreAnsx&) {    // malformed
    return setup.skinBodyName;
}

short CorePrcs::maxsk(short start)
{
    while (getsk(start) != setup.skinBodyName)
        ++start;
    return start;
}
