#include "CorePrcsProperties.h"

namespace {

CoreAnsx shown(double value)
{
    return CoreAnsx::_FloatToStrF(value, 0, 15, 3);
}

}

const CorePrcs::Properties::Table<CoreAnsx>& CorePrcs::Properties::texts()
{
    static const Table<CoreAnsx> table = [] {
        Table<CoreAnsx> all = {};
        addProgramTexts(all);
        addSetupTexts(all);
        addLibraryTexts(all);
        return all;
    }();
    return table;
}

// What a program says, and what it and its units are bound to.
void CorePrcs::Properties::addProgramTexts(Table<CoreAnsx>& table)
{
    const auto source = [](auto place, void (CoreProg::*bind)(const CoreAnsx&)) {
        return Access{[=](P& p) { return std::invoke(place, p.program->settings).source; },
                      [=](P& p, const CoreAnsx& name) {
                          if (std::invoke(place, p.program->settings).source != name)
                              (p.program.get()->*bind)(name);
                      }};
    };

    const auto rate = unit(lfos, &CoreLfo_::Settings::ratename);
    const auto functionA = unit(
        functions, [](auto& unit) { return unit.getfa().getsc(); }, &CoreFun_::setia);
    const auto functionB = unit(
        functions, [](auto& unit) { return unit.getfb().getsc(); }, &CoreFun_::setib);
    const auto displayedA = unit(
        displayed, [](auto& unit) { return unit->getfa().getsc(); }, &CorePrm_::setsa);
    const auto displayedB = unit(
        displayed, [](auto& unit) { return unit->getfb().getsc(); }, &CorePrm_::setsb);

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

    // One that is shown without a label has a stand-in, as the next load would hide it otherwise.
    const auto label = [](const auto& parameter) {
        return parameter->getlb() == CoreButl::sCnull ? CoreAnsx() : parameter->getlb();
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

    table.add({
        // The program
        {9, booted, source(&ProgramSettings::feedback, &CoreProg::setfs)},
        {13, booted, source(&ProgramSettings::dry, &CoreProg::setys)},
        {39, booted, source(&ProgramSettings::lookAhead, &CoreProg::setar)},
        {56, always, [](P& p) { return p.loaded.plugin ? p.loaded.name : p.program->header.name; }},
        {56, booted, nullptr, [](P& p, const CoreAnsx& name) { p.program->header.setnm(name); }},
        {64, always, [](P& p) { return p.program->header.description; }},
        {64, booted, nullptr,
         [](P& p, const CoreAnsx& text) { assign(p.program->header.description, text); }},
        {176, always, entry([](P& p) { return std::span(p.program->header.categories); }),
         [](P& p, const At& at, const CoreAnsx& name) {
             if (CoreAnsx* category = unitAt(p.program->header.categories, at.index))
                 assign(*category, name);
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
        {87, booted | free, [](P& p, const At& at) { return p.sources.library->getpf(at.index); }},
        {87, booted | free, nullptr, [](P& p, const CoreAnsx& file) { p.setpf(file); }},

        // Oscillators and functions
        {89, always, rate.read},
        {100, always, nullptr, rate.write},
        {90, always, unit(lfos, &CoreLfo_::Settings::shape)},
        {91, always, unit(lfos, &CoreLfo_::Settings::phasename)},
        {103, always, unit(functions, &CoreFun_::getfn, &CoreFun_::setfn)},
        {110, always, functionA.read},
        {111, always, functionB.read},
        {104, always, nullptr, functionA.write},
        {105, always, nullptr, functionB.write},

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
        {198, always, unit(displayed, label, &CorePrm_::setlb)},
        {201, always, unit(displayed, &CorePrm_::getpu, &CorePrm_::setpu)},
        {202, always, unit(displayed, &CorePrm_::getou, &CorePrm_::setou)},
        {203, always, unit(displayed, &CorePrm_::getun, &CorePrm_::setun)},
        {204, always, unit(displayed, &CorePrm_::getfn, &CorePrm_::setfn)},
        {210, always, displayedA},
        {211, always, displayedB},

        // Controls
        {152, booted, of(controls, &CoreIfce::getlb)},
        {153, booted, of(controls, &CoreIfce::getun)},
        {229, always,
         shownBy([=](const CorePrm_& parameter) { return label(&parameter); },
                 std::mem_fn(&CoreIfce::getlb))},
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
    });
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

double CorePrcs::getsc(const CoreAnsx& source)
{
    return valueOf(program->units.sources->getsc(source));
}
