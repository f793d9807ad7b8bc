#include "CorePrcsProperties.h"
#include "CoreXutl.h"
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

CoreAnsx shown(double value)
{
    return CoreAnsx::_FloatToStrF(value, 0, 15, 3);
}

}

const CorePrcs::Properties::Table<CoreAnsx>& CorePrcs::Properties::texts()
{
    using Setup = ProcessorSetup;

    // What the program and its units are bound to
    const auto source = [](auto place, void (CoreProg::*bind)(const CoreAnsx&)) {
        return Access{[=](P& p) { return std::invoke(place, p.program->settings).source; },
                      [=](P& p, const CoreAnsx& name) {
                          if (std::invoke(place, p.program->settings).source == name)
                              return;
                          (p.program.get()->*bind)(name);
                          p.loaded.changed = true;
                      }};
    };
    const auto inputA = [](const auto& unit) { return std::invoke(&CoreFun_::getfa, unit).getsc(); };
    const auto inputB = [](const auto& unit) { return std::invoke(&CoreFun_::getfb, unit).getsc(); };
    const auto rate = unit(lfos, &CoreLfo_::Settings::ratename);
    // A constant time is shown with all its digits; shown again it is the same.
    const auto time = [](auto parameter, auto name) {
        return Access{
            of(followers, [=](auto& follower) { return std::invoke(parameter, follower)->getsa(); }),
            [=](P& p, const At& at, const CoreAnsx& text) {
                const CoreEnvf* follower = unitAt(p.program->units.followers, at.index);
                if (!follower)
                    return;
                const CoreParm& bound = *std::invoke(parameter, *follower);
                unit(followers, name).write(p, at, text == bound.getsa() ? bound.getsc() : text);
            }};
    };

    // A control shows the displayed parameter that it belongs to, or else itself.
    const auto shownBy = [](auto parameterText, auto controlText) {
        return [=](P& p, const At& at) -> std::optional<CoreAnsx> {
            const CoreIfce* control = unitAt(p.program->units.controls, at.index);
            if (!control)
                return {};
            const auto* parameter = unitAt(p.program->units.displayed, control->getcp());
            return parameter ? parameterText(**parameter) : controlText(*control);
        };
    };

    // Folders and files
    const auto inData = [](CoreAnsx Setup::*subPath) {
        return [=](P& p) { return p.setup.dataPath + p.setup.*subPath; };
    };
    const auto besideSetup = [](CoreAnsx Setup::*subPath) {
        return [=](P& p) { return p.setup.*subPath == "" ? "" : p.setup.folder + p.setup.*subPath; };
    };

    // The libraries; the index counts slots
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

    const auto entry = [](auto list) {
        return [=](P& p, const At& at) -> std::optional<CoreAnsx> {
            const CoreAnsx* found = unitAt(std::invoke(list, p), at.index);
            return found ? std::optional(*found) : std::nullopt;
        };
    };
    const auto channelFunction = [](CoreAnsx RoutingSection::CoreCflc::*part) {
        return [=](P& p, const At& at) -> std::optional<CoreAnsx> {
            const auto* function = unitAt(p.setup.routing.functions, at.index);
            return function ? std::optional(function->*part) : std::nullopt;
        };
    };

    static const Table<CoreAnsx> table = {
        // The program
        {9, booted, source(&ProgramSettings::feedback, &CoreProg::setfs)},
        {13, booted, source(&ProgramSettings::dry, &CoreProg::setys)},
        {39, booted, source(&ProgramSettings::lookAhead, &CoreProg::setar)},
        {56, always, [](P& p) { return p.loaded.plugin ? p.loaded.name : p.program->header.name; }},
        {56, booted, nullptr,
         [](P& p, const CoreAnsx& name) {
             p.program->header.setnm(name);
             p.loaded.changed = true;
         }},
        {64, always, [](P& p) { return p.program->header.description; }},
        {64, booted, nullptr,
         [](P& p, const CoreAnsx& text) { assign(p, p.program->header.description, text); }},
        {176, always, entry([](P& p) -> auto& { return p.program->header.categories; }),
         [](P& p, const At& at, const CoreAnsx& name) {
             if (CoreAnsx* category = unitAt(p.program->header.categories, at.index))
                 assign(p, *category, name);
         }},
        {339, always, [](P& p) { return p.program->header.vendor; }},
        {68, free, [](P& p) { return p.getdt(); }},
        {357, always,
         [](P& p, const At& at) -> std::optional<CoreAnsx> {
             const DataSrce& sources = *p.program->units.sources;
             if (at.index < 0 || at.index >= sources.getgs())
                 return {};
             return sources.getis(at.index)->getlb();
         }},

        // Its file
        {76, booted | free, [](P& p) { return p.getnp(); }},
        {87, booted | free, slot(&CoreMmry::getpf)},
        {87, booted | free, nullptr, [](P& p, const CoreAnsx& file) { p.setpf(file); }},

        // Oscillators and functions
        {89, always, rate.read},
        {100, always, nullptr, rate.write},
        {90, always, unit(lfos, &CoreLfo_::Settings::shape)},
        {91, always, unit(lfos, &CoreLfo_::Settings::phasename)},
        {103, always, unit(functions, &CoreFun_::getfn, &CoreFun_::setfn)},
        {110, always, of(functions, inputA)},
        {111, always, of(functions, inputB)},
        {104, always, nullptr, unit(functions, inputA, &CoreFun_::setia).write},
        {105, always, nullptr, unit(functions, inputB, &CoreFun_::setib).write},

        // Followers, dynamics, envelopes
        {116, always, time(&CoreEnvf::getat, &CoreEnvf::Settings::attackname)},
        {119, always, time(&CoreEnvf::getrl, &CoreEnvf::Settings::releasename)},
        {252, always, unit(followers, &CoreEnvf::Settings::dattackname)},
        {253, always, unit(followers, &CoreEnvf::Settings::dreleasename)},
        {261, always, unit(followers, &CoreEnvf::Settings::filtername)},
        {126, always, unit(dynamics, &CoreDynm::Settings::inputname)},
        {127, always, unit(dynamics, &CoreDynm::Settings::thresholdname)},
        {128, always, unit(dynamics, &CoreDynm::Settings::rationame)},
        {139, always, unit(envelopes, &CoreEnv_::Settings::activationname)},
        {140, always, unit(envelopes, &CoreEnv_::Settings::deactivationname)},
        {141, always, unit(envelopes, &CoreEnv_::Settings::levelname)},
        {142, always, unit(envelopes, &CoreEnv_::Settings::timename)},

        // Displayed parameters
        {197, always, of(displayed, &CorePrm_::getpl),
         [](P& p, const At& at, const CoreAnsx& number) {
             unit(displayed, &CorePrm_::getpl, &CorePrm_::setpl).write(p, at, number);
             p.adjif();
         }},
        {198, always, unit(displayed, &CorePrm_::getlb, &CorePrm_::setlb)},
        {201, always, unit(displayed, &CorePrm_::getpu, &CorePrm_::setpu)},
        {202, always, unit(displayed, &CorePrm_::getou, &CorePrm_::setou)},
        {203, always, unit(displayed, &CorePrm_::getun, &CorePrm_::setun)},
        {204, always, unit(displayed, &CorePrm_::getfn, &CorePrm_::setfn)},
        {210, always, unit(displayed, [](const auto& unit) { return unit->getfa().getsc(); }, &CorePrm_::setsa)},
        {211, always, unit(displayed, [](const auto& unit) { return unit->getfb().getsc(); }, &CorePrm_::setsb)},

        // Controls
        {152, booted, of(controls, &CoreIfce::getlb)},
        {153, booted, of(controls, &CoreIfce::getun)},
        {229, always, shownBy(std::mem_fn(&CorePrm_::getlb), std::mem_fn(&CoreIfce::getlb))},
        {231, always, shownBy(std::mem_fn(&CorePrm_::getun), std::mem_fn(&CoreIfce::getun))},
        {230, always,
         shownBy(
             [](CorePrm_& parameter) {
                 parameter.updte();
                 return parameter.getpu() + shown(parameter.getvl()) + parameter.getou();
             },
             [](const CoreIfce& control) {
                 const double position = control.getvl(false, false);
                 return shown(control.getun() == "dB" ? decibelsOf(position) : position);
             })},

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
        {291, always, [](P& p) { return p.setup.alternateSkinName; }},
        {293, always, [](P& p) { return p.setup.alternateSkinName; }},
        {313, always, entry([](P& p) -> auto& { return p.mergeSkins; })},

        // The engine and its memory
        {40, booted, [](P& p) { return p.convolution.work().engine->getbv(); }},
        {47, free, [](P&) { return CoreLog_::sCversion_; }},
        {77, always, [](P& p) { return p.setup.magic; }},
        {145, always, [](P& p) { return p.boot.shown.text; }},
        {5, always, [](P& p) { return CoreButl::getby(p.program->streamed.bytes); }},
        {85, free, [](P& p) { return CoreButl::getby(static_cast<double>(p.services.pool->getma())); }},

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
        {353, free, nullptr, [](P& p, const CoreAnsx& bank) { p.sources.library->dumps(bank, p.loaded.slot); }},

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
        {317, free, [](P& p, const At& at) { return p.sources.presetCount > 0 ? p.sources.presets->getnm(at.index) : ""; }},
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
        {323, free, presetMenu(&CoreMmry::gette)},
        {324, free, presetMenu(&CoreMmry::gettt)},

        // Commands of several steps
        {221, free, [](P& p, const At& at) { return p.messages->getrw(at.index); }},
        {223, always, [](P& p) -> auto& { return p.commands.selected;
}
}
,
    {224, always, [](P& p) { return p.commands.variables.getit(p.commands.selected); },
     [](P& p, const CoreAnsx& value) { p.commands.variables.addit(p.commands.selected, value); }},
    {226, always, [](P& p) { return p.commands.output; }},

    // Lists of files. The panel names a folder that it was told.
    {237, always, nullptr,
     [](P& p, const CoreAnsx& folder) {
         const Setup& setup = p.setup;
         std::vector<CoreAnsx> named = {setup.folder, CoreButl::getpt(setup.dataPath), setup.veltaPluginPath,
                                        getev(setup.userPresetPath)};
         named.insert(named.end(), setup.alternativeDataPaths.begin(), setup.alternativeDataPaths.end());
         if (std::ranges::any_of(named, [&](const CoreAnsx& root) { return isWithin(folder, root); }))
             p.clients.fileFolder = folder;
     }},
    {238, always, nullptr, [](P& p, const CoreAnsx& pattern) { p.clients.filePattern = pattern; }},
    {239, always, entry([](P& p) -> auto& { return p.clients.files; })},
    {343, free,
     [](P& p, const At& at) {
         const std::vector<CoreAnsx> paths = p.sources.moreDataPaths.all__();
         const CoreAnsx* path = unitAt(paths, at.index);
         return path ? *path : "0";
     }},
    {344, free, nullptr,
     [](P& p, const CoreAnsx& path) { p.sources.moreDataPaths.set__(CoreButl::ffpen(path)); }},
    {345, free, nullptr,
     [](P& p, const CoreAnsx& path) { p.sources.moreDataPaths.unset(CoreButl::ffpen(path)); }},

    // A program archive gets a new description.
    {233, anyPath, nullptr, [](P& p, const CoreAnsx& archive) { p.clients.importArchive = archive; }},
    {234, anyPath | free, nullptr,
     [](P& p, const CoreAnsx& description) {
         std::unique_lock hold(p.settingsLock);
         const CoreAnsx archive = p.clients.importArchive;
         hold.unlock();
         setds(p.services.pool, archive, description);
     }},

    // Routing
    {440, always, [](P& p) { return p.routing.present ? p.setup.routingRomName : CoreButl::sCnull; },
     [](P& p, const CoreAnsx& name) {
         if (!pathBelow("", name))
             return;
         p.setup.routingRomName = name;
         p.routing.position = p.loadr(p.setup.routingSubPath + name);
     }},
    {276, always, channelFunction(&RoutingSection::CoreCflc::fun)},
    {277, always, channelFunction(&RoutingSection::CoreCflc::a)},
    {354, always, channelFunction(&RoutingSection::CoreCflc::b)},
    {355, always, channelFunction(&RoutingSection::CoreCflc::c)},
    {444, always, channelFunction(&RoutingSection::CoreCflc::d)},
    {383, always, [](P& p) { return p.program->header.elementName; }},
    {383, booted, nullptr,
     [](P& p, const CoreAnsx& name) { assign(p, p.program->header.elementName, name); }},
    {408, always,
     [](P& p) {
         const CoreAnsx& group = p.program->header.elementGroup;
         return group == "" ? p.setup.tessilGroup : group;
     }},
    {408, booted, nullptr,
     [](P& p, const CoreAnsx& group) {
         if (group != p.setup.tessilGroup)
             assign(p, p.program->header.elementGroup, group);
     }},

    // Add-ons
    {286, always, [](P& p) { return p.sources.patches ? p.sources.patches->getct() : ""; }},
    {494, free, nullptr,
     [](P& p, const CoreAnsx& text) {
         if (p.addon(text, false))
             p.setck(sCemptyxml, false);    // loads the program again
     }},
    {495, always, nullptr, [](P& p, const CoreAnsx& name) {
         if (pathBelow(p.addons.folder, name))
             p.addons.name = name;
     }},
}
;
return table;
}

CoreAnsx CorePrcs::getbs(int id, const CoreBnst* context)
{
    return broken ? "0" : Properties::texts().read(*this, id, context).value_or("");
}

void CorePrcs::setbs(int id, const CoreAnsx& value, const CoreBnst* context)
try {
    Properties::texts().write(*this, id, value, context);
} catch (const CoreAnsx& failure) {    // a malformed document
    CoreLog_::loger(failure, 1);
}

bool CorePrcs::takesAnyPath(int textId)
{
    return Properties::texts().marked(textId, Properties::anyPath);
}

// What stands behind them

void CorePrcs::logPresets(const CoreAnsx& headline)
{
    if (sources.presets)
        CoreLog_::debug(headline + sources.presets->debug("", -1), 7, 3);
}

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

CoreAnsx CorePrcs::getev(CoreAnsx text)
{
    text = CoreButl::rplce(text, sCuserenv, CoreXutl::getus(false));
    return CoreButl::rplce(text, sChomeenv, CoreXutl::getus(true));
}

double CorePrcs::getsc(const CoreAnsx& source)
{
    return program->units.sources->getsc(source)->getvl();
}
