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

// Adds the text properties of a program, such as the names of the modulation sources that control it.
void CorePrcs::Properties::addProgramTexts(Table<CoreAnsx>& table)
{
    const auto source = [](auto place, void (CoreProg::*bind)(const CoreAnsx&)) {
        return Access{[=](P& p) { return std::invoke(place, p.program->settings).source; },
                      [=](P& p, const CoreAnsx& name) {
                          if (std::invoke(place, p.program->settings).source == name)
                              return;
                          (p.program.get()->*bind)(name);
                          p.programPath.road.settle(*p.program);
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

    // Reads and writes a follower's time: the name of a modulation source, or a constant. A constant is read
    // with ten decimals, but writing this text back keeps the exact value.
    const auto time = [](auto parameter, auto name) {
        return Access{
            of(followers, [=](auto& follower) { return std::invoke(parameter, follower)->getsa(); }),
            [=](P& p, const Context& at, const CoreAnsx& text) {
                const CoreEnvf* follower = unitAt(p.program->units.followers, at.index);
                if (!follower)
                    return;
                const CoreParm& bound = *std::invoke(parameter, *follower);
                unit(followers, name).write(p, at, text == bound.getsa() ? bound.getsc() : text);
            }};
    };

    // Returns the label of a displayed parameter; an empty text for "NULL", which stands for a missing label.
    const auto label = [](const auto& parameter) {
        return parameter->getlb() == CoreButl::sCnull ? CoreAnsx() : parameter->getlb();
    };

    // Reads the displayed parameter of a control, or the control itself if it has none.
    const auto shownBy = [](auto parameterText, auto controlText) {
        return [=](P& p, const Context& at) -> std::optional<CoreAnsx> {
            const CoreIfce* control = unitAt(p.program->units.controls, at.index);
            if (!control)
                return {};
            const auto* parameter = unitAt(p.program->units.displayed, control->getcp());
            return parameter ? parameterText(**parameter) : controlText(*control);
        };
    };

    table.add({
        // The program
        {Property::feedbackSource, booted, source(&ProgramSettings::feedback, &CoreProg::setfs)},
        {Property::drySource, booted, source(&ProgramSettings::dry, &CoreProg::setys)},
        {Property::lookAheadSource, booted, source(&ProgramSettings::lookAhead, &CoreProg::setar)},
        {Property::programName, always,
         [](P& p) { return p.loaded.multiChain ? p.loaded.name : p.program->header.name; }},
        {Property::programName, booted, nullptr,
         [](P& p, const CoreAnsx& name) { p.program->header.setnm(name); }},
        {Property::programDescription, always, [](P& p) { return p.program->header.description; }},
        {Property::programDescription, booted, nullptr,
         [](P& p, const CoreAnsx& text) { assign(p.program->header.description, text); }},
        {Property::programCategory, always,
         entry([](P& p) { return std::span(p.program->header.categories); }),
         [](P& p, const Context& at, const CoreAnsx& name) {
             if (CoreAnsx* category = unitAt(p.program->header.categories, at.index))
                 assign(*category, name);
         }},
        {Property::whyNotLoaded, always, [](P& p) { return p.loaded.failure; }},
        {Property::programVendor, always, [](P& p) { return p.program->header.vendor; }},
        {Property::programState, free, [](P& p) { return p.getdt(); }},
        {Property::sourceLabel, always,
         [](P& p, const Context& at) -> std::optional<CoreAnsx> {
             const DataSrce& sources = *p.program->units.sources;
             if (at.index < 0 || at.index >= sources.getgs())
                 return {};
             return sources.getis(at.index)->getlb();
         }},

        // Program files
        {Property::newProgramFile, booted | free, [](P& p) { return p.getnp(); }},
        {Property::slotFile, booted | free,
         [](P& p, const Context& at) { return p.sources.library->getpf(at.index); }},
        {Property::slotFile, booted | free, nullptr, [](P& p, const CoreAnsx& file) { p.setpf(file); }},

        // Oscillators and functions
        {Property::lfoRateSource, always, rate.read},
        {Property::setLfoRateSource, always, nullptr, rate.write},
        {Property::lfoShape, always, unit(lfos, &CoreLfo_::Settings::shape)},
        {Property::lfoPhaseSource, always, unit(lfos, &CoreLfo_::Settings::phasename)},
        {Property::function, always, unit(functions, &CoreFun_::getfn, &CoreFun_::setfn)},
        {Property::functionA, always, functionA.read},
        {Property::functionB, always, functionB.read},
        {Property::setFunctionA, always, nullptr, functionA.write},
        {Property::setFunctionB, always, nullptr, functionB.write},

        // Followers, dynamics, envelopes
        {Property::attackSource, always, time(&CoreEnvf::getat, &CoreEnvf::Settings::attackname)},
        {Property::releaseSource, always, time(&CoreEnvf::getrl, &CoreEnvf::Settings::releasename)},
        {Property::dynamicAttackSource, always, unit(followers, &CoreEnvf::Settings::dattackname)},
        {Property::dynamicReleaseSource, always, unit(followers, &CoreEnvf::Settings::dreleasename)},
        {Property::highpassSource, always, unit(followers, &CoreEnvf::Settings::filtername)},
        {Property::dynamicsInput, always, unit(dynamics, &CoreDynm::Settings::inputname)},
        {Property::thresholdSource, always, unit(dynamics, &CoreDynm::Settings::thresholdname)},
        {Property::ratioSource, always, unit(dynamics, &CoreDynm::Settings::rationame)},
        {Property::activationSource, always, unit(envelopes, &CoreEnv_::Settings::activationname)},
        {Property::deactivationSource, always, unit(envelopes, &CoreEnv_::Settings::deactivationname)},
        {Property::levelSource, always, unit(envelopes, &CoreEnv_::Settings::levelname)},
        {Property::timeSource, always, unit(envelopes, &CoreEnv_::Settings::timename)},

        // Displayed parameters
        {Property::parameterControl, always, of(displayed, &CorePrm_::getpl),
         [](P& p, const Context& at, const CoreAnsx& number) {
             unit(displayed, &CorePrm_::getpl, &CorePrm_::setpl).write(p, at, number);
             p.adjif();
         }},
        {Property::parameterLabel, always, unit(displayed, label, &CorePrm_::setlb)},
        {Property::parameterPrefix, always, unit(displayed, &CorePrm_::getpu, &CorePrm_::setpu)},
        {Property::parameterSuffix, always, unit(displayed, &CorePrm_::getou, &CorePrm_::setou)},
        {Property::parameterUnit, always, unit(displayed, &CorePrm_::getun, &CorePrm_::setun)},
        {Property::parameterFunction, always, unit(displayed, &CorePrm_::getfn, &CorePrm_::setfn)},
        {Property::parameterA, always, displayedA},
        {Property::parameterB, always, displayedB},

        // Controls
        {Property::controlLabel, booted, of(controls, &CoreIfce::getlb)},
        {Property::controlUnit, booted, of(controls, &CoreIfce::getun)},
        {Property::shownName, always,
         shownBy([=](const CorePrm_& parameter) { return label(&parameter); },
                 std::mem_fn(&CoreIfce::getlb))},
        {Property::shownUnit, always, shownBy(std::mem_fn(&CorePrm_::getun), std::mem_fn(&CoreIfce::getun))},
        {Property::shownValue, always,
         shownBy(
             [](CorePrm_& parameter) {
                 parameter.updte();
                 return parameter.getpu() + shown(parameter.getvl()) + parameter.getou();
             },
             [](const CoreIfce& control) {
                 const double position = control.getvl(false, false);
                 return shown(control.getun() == "dB" ? decibelsOf(2 * position) : position);
             })},
    });
}

CoreAnsx CorePrcs::getbs(Property::Text id, const CoreBnst* context)
{
    return broken ? "0" : Properties::texts().read(*this, id, context).value_or("");
}

void CorePrcs::setbs(Property::Text id, const CoreAnsx& value, const CoreBnst* context)
try {
    Properties::texts().write(*this, id, value, context);
} catch (const CoreAnsx& failure) {    // for example, if `value` is malformed XML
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
