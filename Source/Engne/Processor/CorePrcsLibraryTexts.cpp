#include "CorePrcsProperties.h"
#include "Files.h"

#include <algorithm>

namespace {

// Does the path name the folder, or something in it?
bool isWithin(const CoreAnsx& path, const CoreAnsx& folder)
{
    const std::string asked = CoreButl::ffpen(path).str();
    const std::string root = CoreButl::ffpen(folder).str();
    return root.ends_with('/') && (asked + "/").starts_with(root) &&
           pathBelow(root, asked.substr(std::min(root.size(), asked.size())));
}

}

// Of the libraries and the lists; what clients write for commands.
void CorePrcs::Properties::addLibraryTexts(Table<CoreAnsx>& table)
{
    // The index counts slots.
    const auto slot = [](CoreAnsx (CoreMmry::*read)(int)) {
        return [=](P& p, const At& at) { return (*p.sources.library.*read)(at.index); };
    };
    const auto setSlot = [](void (CoreMmry::*write)(int, const CoreAnsx&)) {
        return [=](P& p, const At& at, const CoreAnsx& text) { (*p.sources.library.*write)(at.index, text); };
    };
    const auto menu = [](CoreAnsx (CoreMmry::*read)()) {
        return [=](P& p) { return (*p.sources.library.*read)(); };
    };
    const auto presetMenu = [](CoreAnsx (CoreMmry::*read)()) {
        return [=](P& p) { return p.sources.presets ? (*p.sources.presets.*read)() : ""; };
    };
    const auto channelFunction = [](CoreAnsx RoutingSection::CoreCflc::*part) {
        return [=](P& p, const At& at) -> std::optional<CoreAnsx> {
            const auto* function = unitAt(p.setup.routing.functions, at.index);
            return function ? std::optional(function->*part) : std::nullopt;
        };
    };

    // Where the setup's files lie: folders, and data archives.
    const auto named = [](P& p) {
        const ProcessorSetup& setup = p.setup;
        std::vector<CoreAnsx> places = {setup.folder, setup.dataPath, setup.veltaPluginPath,
                                        getev(setup.userPresetPath)};
        for (const auto& [written, path] : setup.alternativeDataPaths)
            places.push_back(path);
        std::erase(places, "");
        return places;
    };

    table.add({
        // The library's programs
        {167, free, slot(&CoreMmry::getnm), setSlot(&CoreMmry::setnm)},
        {175, free, [](P& p, const At& at) { return p.sources.library->getct(at.index, at.subindex); }},
        {177, free, slot(&CoreMmry::getds), setSlot(&CoreMmry::setds)},
        {232, free, slot(&CoreMmry::getcc)},
        {308, free, slot(&CoreMmry::getvt)},
        {340, free, slot(&CoreMmry::getcv)},
        {341, free,
         [](P& p, const At& at) {
             return p.sources.dictionary->getvl("VENDOR", p.sources.library->getcv(at.index));
         }},
        {353, free, nullptr,
         [](P& p, const CoreAnsx& bank) { p.sources.library->dumps(bank, p.loaded.slot); }},

        // Browsing it
        {170, free, [](P& p, const At& at) { return p.sources.library->getbc(at.index); },
         [](P& p, const At& at, const CoreAnsx& name) {
             p.sources.library->setct(at.index, name, at.subindex);
         }},
        {171, free, nullptr, setSlot(&CoreMmry::setbs)},
        {247, free, menu(&CoreMmry::gette)},
        {249, free, menu(&CoreMmry::gettt)},
        {262, free, menu(&CoreMmry::mdump)},
        {250, free,
         [](P& p) {
             return p.setup.lastCategory == "" ? p.sources.dictionary->getvl("CATEGORY", CoreMmry::sClastctg)
                                               : p.setup.lastCategory;
         }},

        // The presets for the host
        {317, free,
         [](P& p, const At& at) {
             return p.sources.presetCount > 0 ? p.sources.presets->getnm(at.index) : "";
         }},
        {318, free,
         [](P& p, const At& at) -> CoreAnsx {
             if (at.index < 0 || at.index >= p.sources.presetCount)
                 return {};
             const CoreAnsx preset = p.sources.presets->dumpo(at.index, true, {});
             return p.setup.presetsNotSelectedProgram
                        ? CoreButl::rplce(preset, "SELECTEDPROGRAM", "TRUEDUMMY")
                        : preset;
         }},
        {319, free,
         [=](P& p) {
             p.logPresets("CorePrcs irvex memory presets rebuilds:\n");
             return presetMenu(&CoreMmry::mdump)(p);
         }},
        {507, always, nullptr, [](P& p, const CoreAnsx& name) { p.clients.presetName = name; }},
        {323, free, presetMenu(&CoreMmry::gette)},
        {324, free, presetMenu(&CoreMmry::gettt)},

        // Commands of several steps
        {221, free, [](P& p, const At& at) { return p.messages->getrw(at.index); }},
        {223, always, [](P& p) { return p.commands.selected; },
         [](P& p, const CoreAnsx& name) { p.commands.selected = name; }},
        {224, always, [](P& p) { return p.commands.variables.getit(p.commands.selected); },
         [](P& p, const CoreAnsx& value) { p.commands.variables.addit(p.commands.selected, value); }},
        {226, always, [](P& p) { return p.commands.output; }},

        // Lists of files. The panel names a folder that it was told.
        {237, always, entry(named),
         [=](P& p, const CoreAnsx& folder) {
             std::vector<CoreAnsx> roots = named(p);
             roots.push_back(CoreButl::getpt(p.setup.dataPath));
             if (std::ranges::any_of(roots, [&](const CoreAnsx& root) { return isWithin(folder, root); }))
                 p.clients.fileFolder = folder;
         }},
        {238, always, nullptr, [](P& p, const CoreAnsx& pattern) { p.clients.filePattern = pattern; }},
        {239, always, entry([](P& p) { return std::span(p.clients.files); })},
        {343, free,
         [](P& p, const At& at) {
             const std::vector<CoreAnsx> paths = p.sources.moreDataPaths.all__();
             const CoreAnsx* path = unitAt(paths, at.index);
             return path ? *path : "0";
         }},
        {344, anyPath | free, nullptr,
         [](P& p, const CoreAnsx& path) { p.sources.moreDataPaths.set__(CoreButl::ffpen(path)); }},
        {345, free, nullptr,
         [](P& p, const CoreAnsx& path) { p.sources.moreDataPaths.unset(CoreButl::ffpen(path)); }},

        // A program archive gets a new description.
        {233, anyPath, nullptr, [](P& p, const CoreAnsx& archive) { p.clients.importArchive = archive; }},
        {234, anyPath | free, nullptr,
         [](P& p, const CoreAnsx& description) {
             setds(p.services.pool, p.read(p.clients.importArchive), description);
         }},

        // Routing
        {440, always, [](P& p) { return p.routing.present ? p.setup.routingRomName : CoreButl::sCnull; }},
        {440, free, nullptr, [](P& p, const CoreAnsx& name) { p.chooseRouting(name); }},
        {276, always, channelFunction(&RoutingSection::CoreCflc::fun)},
        {277, always, channelFunction(&RoutingSection::CoreCflc::a)},
        {354, always, channelFunction(&RoutingSection::CoreCflc::b)},
        {355, always, channelFunction(&RoutingSection::CoreCflc::c)},
        {444, always, channelFunction(&RoutingSection::CoreCflc::d)},
        {383, always, [](P& p) { return p.program->header.elementName; }},
        {383, booted, nullptr,
         [](P& p, const CoreAnsx& name) { assign(p.program->header.elementName, name); }},
        {408, always,
         [](P& p) {
             const CoreAnsx& group = p.program->header.elementGroup;
             return group == "" ? p.setup.tessilGroup : group;
         }},
        {408, booted, nullptr,
         [](P& p, const CoreAnsx& group) {
             if (group != p.setup.tessilGroup)
                 assign(p.program->header.elementGroup, group);
         }},

        // Add-ons
        {494, free, nullptr,
         [](P& p, const CoreAnsx& text) {
             if (p.addon(text, false))
                 p.finishAddon();
         }},
        {495, always, nullptr,
         [](P& p, const CoreAnsx& name) {
             if (pathBelow(p.addons.folder, name))
                 p.addons.name = name;
         }},
        {286, always, [](P& p) { return p.sources.patches ? p.sources.patches->getct() : ""; }},
    });
}

void CorePrcs::logPresets(const CoreAnsx& headline)
{
    if (sources.presets)
        CoreLog_::debug(headline + sources.presets->debug("", -1), 7, 3);
}
