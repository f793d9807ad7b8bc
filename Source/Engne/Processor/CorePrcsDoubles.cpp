#include "CorePrcsProperties.h"
#include "CoreXutl.h"

#include <algorithm>
#include <cmath>

const CorePrcs::Properties::Table<double>& CorePrcs::Properties::doubles()
{
    const auto microseconds = [](P& p, long samples) { return CoreButl::upftp(p.rate, samples); };
    const auto position = [](bool normal) {
        return of(controls, [=](const CoreIfce& control) { return control.getvl(normal, false); });
    };
    const auto move = [](bool normal) {
        return [=](P& p, const At& at, double position) { p.setiv(at.index, position, normal); };
    };
    const auto stored = [](bool normal) {
        return of(controls, [=](const CoreIfce& control) { return control.getiv(normal); });
    };
    const auto store = [](bool normal, bool valid) {
        return to(controls,
                  [=](CoreIfce& control, double value) { control.setiv(value, valid, normal, false); });
    };
    const auto decibels = [](P& p, const At& at) -> std::optional<double> {
        if (at.index < 0 || at.index > LevelMeters::outputRight)
            return {};
        return p.meters->decibels(LevelMeters::Place(at.index));
    };
    const auto balance = unit(followers, &CoreEnvf::Settings::balance);
    const auto slowest = unit(
        lfos, [](const CoreLfo_& lfo) { return lfo.getrt().getsl(); }, &CoreLfo_::setmn);
    const auto fastest = unit(
        lfos, [](const CoreLfo_& lfo) { return lfo.getrt().getsu(); }, &CoreLfo_::setmx);

    static const Table<double> table = {
        // The program's levels
        {0, booted, setting(&ProgramSettings::gainPadIn)},
        {1, booted, setting(&ProgramSettings::gainPadOut)},
        {3, booted, [](P& p) { return p.program->units.inputGain(); }},
        {4, booted, [](P& p) { return p.program->units.outputGain(); }},
        {8, booted, setting([](auto& settings) -> auto& { return settings.feedback.factor; })},
        {12, booted, setting([](auto& settings) -> auto& { return settings.dry.factor; })},

        // Times, in microseconds but for the tempo and the age, and what was read
        {5, booted, [](P& p) { return p.program->streamed.bytes; }},
        {14, booted, [](P& p) { return p.swap.curve + 1; }},
        {19, booted, [=](P& p) { return microseconds(p, CoreButl::tpfup(p.rate, p.setup.aheadLength)); },
         [](P& p, double time) { p.setup.aheadLength = CoreButl::tolng(time); }},
        {34, booted | free, [](P& p) { return p.tempo.load(); }},
        {36, booted, [=](P& p) { return microseconds(p, 64 * p.setup.dspBuffer); }},
        {412, free,
         [](P& p) {
             constexpr double secondsOfDay = 86400;
             return (CoreXutl::ttime() - p.constructed) * secondsOfDay;
         }},

        // Oscillators, and the inputs of functions
        {92, always, unit(lfos, &CoreLfo_::Settings::ratequantize)},
        {93, always, unit(lfos, &CoreLfo_::Settings::phasefactor)},
        {94, always, of(lfos, [](const CoreLfo_& lfo) { return lfo.getrt().getbl(); })},
        {95, always, of(lfos, [](const CoreLfo_& lfo) { return lfo.getrt().getbu(); })},
        {96, always, slowest.read},
        {97, always, fastest.read},
        {98, always, nullptr, slowest.write},
        {99, always, nullptr, fastest.write},
        {106, always, of(functions, [](const CoreFun_& unit) { return unit.getfa().getcv(); })},
        {107, always, of(functions, [](const CoreFun_& unit) { return unit.getfb().getcv(); })},

        // Followers, dynamics, envelopes
        {113, always, balance.read},
        {120, always, nullptr, balance.write},
        {122, always, of(followers, [](const CoreEnvf& unit) { return unit.getat()->getsl(); })},
        {123, always, of(followers, [](const CoreEnvf& unit) { return unit.getat()->getsu(); })},
        {124, always, of(followers, [](const CoreEnvf& unit) { return unit.getrl()->getsl(); })},
        {125, always, of(followers, [](const CoreEnvf& unit) { return unit.getrl()->getsu(); })},
        {259, always, unit(followers, &CoreEnvf::Settings::filterfrequency)},
        {131, always, unit(dynamics, &CoreDynm::Settings::rangelimit)},
        {132, always, unit(dynamics, &CoreDynm::Settings::gainpad)},
        {134, always, unit(envelopes, &CoreEnv_::Settings::levels)},
        {135, always, unit(envelopes, &CoreEnv_::Settings::levelfactor)},
        {136, always, unit(envelopes, &CoreEnv_::Settings::timefactor)},

        // The H sections
        {150, always, [](P& p, const At& at) { return p.getco(at.index); }},
        {150, free, nullptr, [](P& p, const At& at, double time) { p.setco(at.index, time); }},
        {151, always, [](P& p, const At& at) { return p.getmo(at.index); }},
        {159, always, [](P& p, const At& at) { return p.getib(at.index, at.subindex, false); }},
        {160, always, [](P& p, const At& at) { return p.getib(at.index, at.subindex, true); }},
        {161, always, [](P& p, const At& at) { return p.getod(at.index, at.subindex); }},
        {161, free, nullptr, [](P& p, const At& at, double time) { p.setod(at.index, at.subindex, time); }},

        // Controls
        {155, booted | free, position(false), move(false)},
        {156, booted | free, position(true), move(true)},
        {193, booted | free, position(true)},
        {193, free, nullptr,
         to(controls, [](CoreIfce& control, double position) { control.setvl(position, true); })},
        {292, free, nullptr,
         to(controls, [](CoreIfce& control, double position) { control.frcvl(position, true); })},
        {188, free, stored(false), store(false, false)},
        {189, free, stored(true), store(true, false)},
        {190, free, nullptr, store(false, true)},
        {191, free, nullptr, store(true, true)},
        {235, free, of(controls, &CoreIfce::getpa), to(controls, &CoreIfce::setpa)},

        // Displayed parameters
        {199, always, of(displayed, &CorePrm_::getbf)},
        {200, always, of(displayed, &CorePrm_::getvl)},
        {208, always, of(displayed, [](const auto& unit) { return unit->getfa().getcv(); })},
        {209, always, of(displayed, [](const auto& unit) { return unit->getfb().getcv(); })},
        {214, always, unit(displayed, &CorePrm_::getmn, &CorePrm_::setmn)},
        {215, always, unit(displayed, &CorePrm_::getmx, &CorePrm_::setmx)},
        {216, always, unit(displayed, &CorePrm_::getbn, &CorePrm_::setbn)},
        {217, always, unit(displayed, &CorePrm_::getbx, &CorePrm_::setbx)},

        // Levels
        {219, free, decibels},
        {348, free, decibels},
        {263, booted | free, [](P& p, const At& at) { return p.unitLevel(at); }},
        {357, free,
         [](P& p, const At& at) -> std::optional<double> {
             const DataSrce& sources = *p.program->units.sources;
             if (at.index < 0 || at.index >= sources.getgs())
                 return {};
             return p.valueOf(sources.getis(at.index));
         }},
    };
    return table;
}

double CorePrcs::getbd(int id, const CoreBnst* context)
{
    return Properties::doubles().read(*this, id, context).value_or(0);
}

void CorePrcs::setbd(int id, double value, const CoreBnst* context)
{
    if (std::isfinite(value))
        Properties::doubles().write(*this, id, value, context);
}

void CorePrcs::getad(int id, CoreArrt<double>& table)
{
    Properties::doubles().read(*this, id, table);
}

// Of a follower or an auxiliary input. While a block is processed it is the last one that somebody could
// read.
double CorePrcs::unitLevel(const CoreBnst& at)
{
    const bool ofFollower = at.subindex >= 0;
    std::atomic<double>* level =
        ofFollower ? unitAt(followerLevels, at.subindex) : unitAt(auxiliaryLevels, at.index);
    if (!level)
        return 0;
    if (const Pause pause = lockp(std::try_to_lock))
        *level = ofFollower ? program->getde(at.subindex, nullptr) : program->getax(at.index);
    return *level;
}

double CorePrcs::valueOf(const CoreSptr<CoreSrce>& source)
{
    if (std::ranges::find(meterSources, source) != meterSources.end())
        meters->ask();
    return source->getvl();
}

// The stages of the H sections. The second stage of a hybrid first section is one of its own.

short CorePrcs::stageOwner(short section, short stage) const
{
    return convolution.hybrid && section == 0 && stage == 1 ? program->restNumber() : section;
}

double CorePrcs::getib(short section, short stage, bool longest)
{
    return CoreButl::upftp(program->streamed.rate, program->getib(section, stage, longest));
}

double CorePrcs::getod(short section, short stage)
{
    return CoreButl::upftp(program->streamed.rate, program->getod(stageOwner(section, stage), stage));
}

bool CorePrcs::getoe(short section, short stage) const
{
    const CoreHloc* location = unitAt(convolution.sections, section);
    if (!location)
        return false;
    const bool inBlocks = location->engine->getbe();
    return stage == 1 ? inBlocks : stage == 0 && !inBlocks && location->choice >= 0;
}

double CorePrcs::getco(short section)
{
    return CoreButl::upftp(program->streamed.rate, program->getco(stageOwner(section, 1)));
}

double CorePrcs::getmo(short section)
{
    return CoreButl::upftp(program->streamed.rate, program->getmo(stageOwner(section, 1)));
}

void CorePrcs::setco(short section, double microseconds)
{
    const Pause pause = lockp();
    const short owner = stageOwner(section, 1);
    program->setco(owner, sectionSamples(microseconds, program->getco(owner)));
}

// What was read and is written back stands for as many samples as before.
long CorePrcs::sectionSamples(double microseconds, long present) const
{
    const int rateOfLengths = program->streamed.rate;
    return std::round(microseconds * rateOfLengths / CoreButl::dCu) == static_cast<double>(present)
               ? present
               : CoreButl::tpfup(rateOfLengths, CoreButl::tolng(microseconds));
}
