/*
 * Reads and writes the processor's floating-point properties through one table, which pairs a
 * property's number with flags, a reader and, for some, a writer. getbd, setbd and getad look the
 * number up there, and the entries reach the program, the controls, the meters and the
 * convolution. The functions at the end serve entries for the H sections: they convert between
 * microseconds, which clients use, and samples, which the program stores. Writers there take their
 * own locks: a Pause for an offset, a Detour for a stage length, because that one leads to a new
 * choice of algorithms.
 */
#include "Clock.h"
#include "CorePrcsConvolution.h"
#include "CorePrcsProperties.h"
#include "CorePrcsSession.h"

#include <algorithm>
#include <cmath>

namespace {

// Converts a length to samples. Clients may write back a length that they have read. Such a length usually
// has a fraction, or equals the present one. It is rounded to the nearest sample, so that it stays the same.
// Other lengths are rounded down.
long samplesOf(double microseconds, int rate, long present)
{
    const long nearest = CoreButl::tolng(std::round(microseconds * rate / CoreButl::dCu));
    // At 44100 Hz, 3 samples read back as about 68.03 microseconds. The fraction marks this as a
    // length that was read, so it becomes 3 again, where 68 microseconds rounded down would give
    // 2. A whole 80 microseconds is 3.53 samples: this gives 4 if the present length is 4,
    // otherwise 3.
    const bool wasRead = nearest == present || microseconds != std::floor(microseconds);
    return wasRead ? nearest : CoreButl::tpfup(rate, CoreButl::tolng(microseconds));
}

}

// Builds the table from small factories: each returns a reader or a writer, so that related
// properties can share code and differ only in flags such as `normal`. An entry without a writer
// can only be read, and one with nullptr as its reader can only be written. Some properties have
// two entries, because their reader and writer need different flags.
const CorePrcs::Properties::Table<double>& CorePrcs::Properties::doubles()
{
    // Converts with the processor's own rate. The H sections below use the rate of the streamed
    // program instead.
    const auto microseconds = [](P& p, long samples) { return CoreButl::upftp(p.rate, samples); };
    const auto position = [](bool normal) {
        return of(controls, [=](const CoreIfce& control) { return control.getvl(normal, false); });
    };
    // Goes through the processor's setiv with the control's index, while `store` below changes the
    // control object directly.
    const auto move = [](bool normal) {
        return [=](P& p, const Context& at, double position) { p.setiv(at.index, position, normal); };
    };
    // Sets a control for the display, which writes the position again and again while the user holds the
    // control. Only a new position is an edit that has to be saved.
    const auto moveByHand = [position, move](P& p, const Context& at, double to) {
        constexpr double precision = 1e-9;
        // Must run before the move, since afterwards the old position is gone. If the control
        // doesn't exist, value_or makes the difference 0, so the session isn't touched.
        if (std::abs(position(true)(p, at).value_or(to) - to) > precision)
            p.session->touch();
        move(true)(p, at, to);
    };
    const auto stored = [](bool normal) {
        return of(controls, [=](const CoreIfce& control) { return control.getiv(normal); });
    };
    // Mind the order: setiv takes `valid` before `normal`, the reverse of this factory's
    // parameters. The table uses all four combinations of the two.
    const auto store = [](bool normal, bool valid) {
        return to(controls,
                  [=](CoreIfce& control, double value) { control.setiv(value, valid, normal, false); });
    };
    // Gives no value for an index outside the meter places. The check has to precede the cast to
    // LevelMeters::Place.
    const auto decibels = [](P& p, const Context& at) -> std::optional<double> {
        if (at.index < 0 || at.index > LevelMeters::outputRight)
            return {};
        return p.meters->decibels(LevelMeters::Place(at.index));
    };
    // Returns the level of a follower or an auxiliary input. While a block is processed, returns the level
    // that was read last.
    const auto unitLevel = [](P& p, const Context& at) -> double {
        // The subindex decides the kind: 0 or more selects a follower by subindex, a negative one
        // an auxiliary input by index.
        const bool ofFollower = at.subindex >= 0;
        std::atomic<double>* level =
            ofFollower ? unitAt(p.followerLevels, at.subindex) : unitAt(p.auxiliaryLevels, at.index);
        if (!level)
            return 0;
        // Only tries the lock, so a display that polls levels never waits for a block to finish.
        // The Pause ends with this statement. The level is then read without it, which is why it
        // is atomic.
        if (const Pause pause = p.lockp(std::try_to_lock))
            *level = ofFollower ? p.program->getde(at.subindex, nullptr) : p.program->getax(at.index);
        return *level;
    };
    // These three pairs are split in the table: the reader and the writer are listed under
    // separate properties, such as followerBalance and setFollowerBalance.
    const auto balance = unit(followers, &CoreEnvf::Settings::balance);
    const auto slowest = unit(
        lfos, [](const CoreLfo_& lfo) { return lfo.getrt().getsl(); }, &CoreLfo_::setmn);
    const auto fastest = unit(
        lfos, [](const CoreLfo_& lfo) { return lfo.getrt().getsu(); }, &CoreLfo_::setmx);

    // Built once, on the first call, and kept until the program ends. Its lambdas outlive this
    // call, so they must capture the factories above by value; a reference to a local would
    // dangle. `smoothing` is the curve plus 1, so a curve of -1, which means no crossfades, reads
    // as 0.
    static const Table<double> table = {
        // The program's levels
        {Property::gainPadIn, booted, setting(&ProgramSettings::gainPadIn)},
        {Property::gainPadOut, booted, setting(&ProgramSettings::gainPadOut)},
        {Property::gainIn, booted, [](P& p) { return p.program->units.inputGain(); }},
        {Property::gainOut, booted, [](P& p) { return p.program->units.outputGain(); }},
        {Property::feedback, booted,
         setting([](auto& settings) -> auto& { return settings.feedback.factor; })},
        {Property::dry, booted, setting([](auto& settings) -> auto& { return settings.dry.factor; })},

        // Times in microseconds (`age` in seconds), and other numbers
        {Property::readBytes, booted, [](P& p) { return p.program->streamed.bytes; }},
        {Property::smoothing, booted, [](P& p) { return p.convolution->curve() + 1; }},
        {Property::ahead, booted,
         [=](P& p) { return microseconds(p, CoreButl::tpfup(p.rate, p.setup.aheadLength)); },
         [](P& p, double time) { p.setup.aheadLength = CoreButl::tolng(time); }},
        {Property::tempo, booted | free, [](P& p) { return p.tempo.load(); }},
        {Property::longestBlockStage, booted, [=](P& p) { return microseconds(p, 64 * p.setup.dspBuffer); }},
        {Property::age, free, [](P& p) { return steadySeconds() - p.constructed; }},

        // Oscillators, and the inputs of functions
        {Property::lfoRateQuantum, always, unit(lfos, &CoreLfo_::Settings::ratequantize)},
        {Property::lfoPhase, always, unit(lfos, &CoreLfo_::Settings::phasefactor)},
        {Property::lfoLowestRate, always, of(lfos, [](const CoreLfo_& lfo) { return lfo.getrt().getbl(); })},
        {Property::lfoHighestRate, always, of(lfos, [](const CoreLfo_& lfo) { return lfo.getrt().getbu(); })},
        {Property::lfoSlowest, always, slowest.read},
        {Property::lfoFastest, always, fastest.read},
        {Property::setLfoSlowest, always, nullptr, slowest.write},
        {Property::setLfoFastest, always, nullptr, fastest.write},
        {Property::functionAConstant, always,
         of(functions, [](const CoreFun_& unit) { return unit.getfa().getcv(); })},
        {Property::functionBConstant, always,
         of(functions, [](const CoreFun_& unit) { return unit.getfb().getcv(); })},

        // Followers, dynamics, envelopes
        {Property::followerBalance, always, balance.read},
        {Property::setFollowerBalance, always, nullptr, balance.write},
        {Property::shortestAttack, always,
         of(followers, [](const CoreEnvf& unit) { return unit.getat()->getsl(); })},
        {Property::longestAttack, always,
         of(followers, [](const CoreEnvf& unit) { return unit.getat()->getsu(); })},
        {Property::shortestRelease, always,
         of(followers, [](const CoreEnvf& unit) { return unit.getrl()->getsl(); })},
        {Property::longestRelease, always,
         of(followers, [](const CoreEnvf& unit) { return unit.getrl()->getsu(); })},
        {Property::highpass, always, unit(followers, &CoreEnvf::Settings::filterfrequency)},
        {Property::rangeLimit, always, unit(dynamics, &CoreDynm::Settings::rangelimit)},
        {Property::makeUpGain, always, unit(dynamics, &CoreDynm::Settings::gainpad)},
        {Property::envelopeLevel, always, unit(envelopes, &CoreEnv_::Settings::levels)},
        {Property::levelAmount, always, unit(envelopes, &CoreEnv_::Settings::levelfactor)},
        {Property::timeAmount, always, unit(envelopes, &CoreEnv_::Settings::timefactor)},

        // The program's convolutions (H sections)
        {Property::sectionOffset, always, [](P& p, const Context& at) { return p.getco(at.index); }},
        {Property::sectionOffset, free, nullptr,
         [](P& p, const Context& at, double time) { p.setco(at.index, time); }},
        {Property::largestSectionOffset, always, [](P& p, const Context& at) { return p.getmo(at.index); }},
        {Property::shortestStage, always,
         ofStage([](P& p, short section, short stage) { return p.getib(section, stage, false); })},
        {Property::longestStage, always,
         ofStage([](P& p, short section, short stage) { return p.getib(section, stage, true); })},
        {Property::stageLength, always,
         ofStage([](P& p, short section, short stage) { return p.getod(section, stage); })},
        {Property::stageLength, free, nullptr,
         [](P& p, const Context& at, double time) { p.setod(at.index, at.subindex, time); }},

        // Controls
        {Property::positionInUse, booted | free, position(false), move(false)},
        {Property::position, booted | free, position(true), move(true)},
        {Property::livePosition, booted | free, position(true), moveByHand},
        {Property::forcedPosition, free, nullptr,
         to(controls, [](CoreIfce& control, double position) { control.frcvl(position, true); })},
        {Property::storedInUse, free, stored(false), store(false, false)},
        {Property::stored, free, stored(true), store(true, false)},
        {Property::validInUse, free, nullptr, store(false, true)},
        {Property::valid, free, nullptr, store(true, true)},
        {Property::reported, free, of(controls, &CoreIfce::getpa), to(controls, &CoreIfce::setpa)},

        // Displayed parameters
        {Property::parameterBar, always, of(displayed, &CorePrm_::getbf)},
        {Property::parameterValue, always, of(displayed, &CorePrm_::getvl)},
        {Property::parameterAConstant, always,
         of(displayed, [](const auto& unit) { return unit->getfa().getcv(); })},
        {Property::parameterBConstant, always,
         of(displayed, [](const auto& unit) { return unit->getfb().getcv(); })},
        {Property::parameterMinimum, always, unit(displayed, &CorePrm_::getmn, &CorePrm_::setmn)},
        {Property::parameterMaximum, always, unit(displayed, &CorePrm_::getmx, &CorePrm_::setmx)},
        {Property::barMinimum, always, unit(displayed, &CorePrm_::getbn, &CorePrm_::setbn)},
        {Property::barMaximum, always, unit(displayed, &CorePrm_::getbx, &CorePrm_::setbx)},

        // Levels and sources
        {Property::level, free, decibels},
        {Property::levelOfSlave, free, decibels},
        {Property::followerLevel, booted | free, unitLevel},
        {Property::sourceValue, free,
         [](P& p, const Context& at) -> std::optional<double> {
             const DataSrce& sources = *p.program->units.sources;
             // The index counts the program's present sources. Outside that range there is no
             // value.
             if (at.index < 0 || at.index >= sources.getgs())
                 return {};
             return p.valueOf(sources.getis(at.index));
         }},
    };
    return table;
}

// Returns 0 where the table yields no value, for example for a source index out of range. Callers
// can't tell this from a real 0.
double CorePrcs::getbd(Property::Number id, const CoreBnst* context)
{
    return Properties::doubles().read(*this, id, context).value_or(0);
}

void CorePrcs::setbd(Property::Number id, double value, const CoreBnst* context)
{
    // Infinite values and NaN are dropped without notice. Writers rely on this: NaN would count as
    // a length that was read in samplesOf, and would slip past the comparison in moveByHand
    // because comparisons with NaN are false.
    if (std::isfinite(value))
        Properties::doubles().write(*this, id, value, context);
}

void CorePrcs::getad(Property::Number id, CoreArrt<double>& table)
{
    Properties::doubles().read(*this, id, table);
}

double CorePrcs::valueOf(const CoreSptr<CoreSrce>& source)
{
    // A source that the meters serve is requested from them first, then read.
    if (meters->serves(source))
        meters->ask();
    return source->getvl();
}

// The stages of the program's convolutions (H sections)

double CorePrcs::getib(short section, short stage, bool longest)
{
    return CoreButl::upftp(program->streamed.rate, program->getib(section, stage, longest));
}

double CorePrcs::getod(short section, short stage)
{
    // In a hybrid first section, stage 1 belongs to the second convolver, which has a section
    // number of its own. `owner` finds it; for other stages it returns the section itself.
    return CoreButl::upftp(program->streamed.rate, program->getod(convolution->owner(section, stage), stage));
}

// Changes a stage's length in two steps: it first finds out, under the settings lock, whether
// there is anything to change, and only then takes the costlier Detour. The block in braces
// releases the lock before the Detour begins.
void CorePrcs::setod(short section, short stage, double microseconds)
{
    long length;
    {
        std::lock_guard hold(settingsLock);
        const long present = program->getod(convolution->owner(section, stage), stage);
        length = samplesOf(microseconds, program->streamed.rate, present);
        // Writing back a length that was just read ends here, so it neither interrupts the sound
        // nor sets up algorithms again.
        if (section < 0 || section >= convolution->running() || length == present)
            return;
    }
    // Held over both the change and adjoc, so that no block enters the program while its stage
    // length and the algorithms don't match.
    const Detour detour(*this);
    // If the program refuses the length, the algorithms stay as they are.
    if (program->setod(convolution->owner(section, stage), stage, length))
        adjoc(detour, setup.directAlgorithm);
}

// Tells whether a stage of a section is in use. The convolver's getbe decides between the two: if
// true, it is stage 1 and not stage 0. Otherwise it is stage 0, provided an algorithm was chosen
// (`choice` of 0 or more). With a choice of -1 and getbe false, neither is in use. Other stages
// and unknown sections give false.
bool CorePrcs::getoe(short section, short stage) const
{
    const Convolution::Section* location = unitAt(convolution->sections(), section);
    if (!location)
        return false;
    const bool inBlocks = location->convolver->getbe();
    return stage == 1 ? inBlocks : stage == 0 && !inBlocks && location->choice >= 0;
}

// The offset belongs to stage 1, so a hybrid first section reports that of its second convolver.
double CorePrcs::getco(short section)
{
    return CoreButl::upftp(program->streamed.rate, program->getco(convolution->owner(section, 1)));
}

double CorePrcs::getmo(short section)
{
    return CoreButl::upftp(program->streamed.rate, program->getmo(convolution->owner(section, 1)));
}

void CorePrcs::setco(short section, double microseconds)
{
    // A Pause is enough, as no algorithm is chosen here. It also covers reading the present
    // offset, so samplesOf compares with exactly the value that is replaced.
    const Pause pause = lockp();
    const short owner = convolution->owner(section, 1);
    program->setco(owner, samplesOf(microseconds, program->streamed.rate, program->getco(owner)));
}
