#include "CorePrcsProperties.h"
#include "CoreXutl.h"

#include <algorithm>
#include <climits>

// The properties that are whole numbers, of three sizes.

const CorePrcs::Properties::Table<int>& CorePrcs::Properties::ints()
{
    static const Table<int> table = {
        // Rates and blocks
        {44, free, [](P& p) { return p.rate.load(); },
         [](P& p, int rate) {
             if (rate == p.rate)
                 return;
             CoreLog_::debug(CoreAnsx("beanrate *rate: ") + CoreAnsx(p.rate), 0, 3);
             p.irate(rate);
         }},
        {66, free, nullptr, [](P& p, int rate) { p.updgu(rate); }},
        {78, free, nullptr, [](P& p, int rate) { p.irate(rate); }},
        {84, free, nullptr, [](P& p, int frames) { p.blksz(frames); }},
        {294, free, nullptr, [](P& p, int frames) { p.setHostBuffer(frames); }},
        {295, always, [](P& p) { return p.convolution.piece; }},
        {297, free, [](P& p) { return p.largestShortBlock.load(); }},

        // The program that plays
        {67, free,
         [](P& p) {
             return (p.setup.optimisticLoadFeedback ? p.loaded.requestedSlot : p.loaded.slot).load();
         },
         [](P& p, int slot) { p.loaded.slot = p.loaded.requestedSlot = slot; }},
        {88, free, nullptr, [](P& p, int slot) { p.setpg(slot, false, false, false, false); }},
        {299, free, [](P& p) { return p.loaded.refreshesPanel ? p.loaded.slot.load() : -1; }},
        {383, always, [](P& p) { return p.boot.pending ? -2 : p.program->header.elementNumber; }},
        {383, booted, nullptr, [](P& p, int number) { p.program->header.elementNumber = number; }},
        {260, always, unit(followers, &CoreEnvf::Settings::filterorder)},

        // Controls and MIDI
        {82, free, nullptr,
         [](P& p, int notches) {
             if (CoreIfce* control = unitAt(p.program->units.controls, p.clients.wheelControl))
                 control->mswhl(notches);
         }},
        {178, free, nullptr, to(controls, &CoreIfce::settf)},
        {182, always, [](P& p) { return p.clients.slider.type; }},
        {183, always, [](P& p) { return p.clients.slider.number; }},
        {184, always, [](P& p) { return p.clients.slider.channel; }},
        {185, always, [](P& p) { return p.clients.slider.value; }},
        {186, free, nullptr,
         [](P& p, const At& at, int packed) {    // the index is the frame, the subindex the channel
             if (p.setup.midiChannel >= 0 && p.setup.midiChannel != at.subindex)
                 return;
             const auto byte = [=](int place) { return packed >> 8 * place & 0xFF; };
             p.mdctr(
                 at.index,
                 {.channel = byte(0), .type = byte(1), .number = byte(2) & 0x7F, .value = byte(3) & 0x7F});
         }},

        // Looking through the library
        {168, free, [](P& p, const At& at) { return p.sources.library->getck(at.index, at.subindex); }},
        {169, free, [](P& p, const At& at) { return p.sources.library->getbk(at.index, at.subindex); }},
        {172, free, [](P& p) { return p.sources.library->getbs(); }},
        {173, free, [](P& p) { return p.sources.library->getbc(); }},
        {174, free,
         [](P& p, const At& at) {
             CoreMmry& library = *p.sources.library;
             library.setbb(at.index);
             const int names = library.getbs();
             if (names == 0)
                 library.setbb(-1);
             return names;
         }},
        {245, free, nullptr,
         [](P& p, const At& at, int index) { p.sources.library->settr(at.index, index); }},
        {246, free, [](P& p) { return p.sources.library->gettn(); }},
        {287, free, nullptr,
         [](P& p, const At& at, int item) {
             if (item < INT_MAX)
                 p.commands.programs.add__(item + 1, at.index, at.subindex);
         }},

        // The presets for the host
        {316, free, [](P& p) { return p.sources.presetCount; }},
        {321, free, nullptr,
         [](P& p, const At& at, int index) {
             if (p.sources.presets)
                 p.sources.presets->settr(at.index, index);
         }},
        {322, free, [](P& p) { return p.sources.presets ? p.sources.presets->gettn() : 0; }},
        {507, free,
         [](P& p) {
             const CoreAnsx name = p.read(p.clients.presetName);
             return p.sources.presets ? p.sources.presets->srcnm(name, false) : -1;
         }},

        // The machine
        {85, free, [](P& p) { return CoreButl::toint(p.services.pool->getma()); }},
        {86, free, [](P& p) { return CoreButl::toint(p.services.pool->getxa()); }},
        {257, free, [](P& p) { return CoreButl::toint(p.sharedBytes()); }},
        {166, free, [](P& p, const At& at) { return p.getpf(at.index); }},
        {391, free, [](P&) { return CoreXutl::getpi(); }},

        // Lists, and what else there is to count
        {145, always, [](P& p) { return p.boot.shown.number; }},
        {239, always, [](P& p) { return p.clients.files.size(); }},
        {313, free, [](P& p) { return p.mergeSkins.size(); }},
        {343, free, [](P& p) { return p.sources.moreDataPaths.all__().size(); }},
        {400, free, [](P& p) { return p.setup.tessilFirstChannel - 1; }},
        {401, free, [](P& p) { return p.setup.tessilLastChannel - 1; }},
        {480, always, nullptr, [](P& p, int type) { p.chunk.type = type; }},
    };
    return table;
}

const CorePrcs::Properties::Table<short>& CorePrcs::Properties::shorts()
{
    static const Table<short> table = {
        // The setup
        {21, always, [](P& p) { return p.setup.fastBoot; },
         [](P& p, short on) { p.setup.fastBoot = on != 0; }},
        {32, always, setup(&ProcessorSetup::fontColour)},
        {38, always, setup(&ProcessorSetup::loaderPriority)},
        {45, always, nullptr,
         [](P& p, short quality) {
             if (quality == p.setup.exportAudioQuality)
                 return;
             p.setup.exportAudioQuality = quality;
             p.adjrt(p.programRate.requested());
         }},
        {48, free, nullptr, [](P& p, short type) { p.setmt(type, true); }},
        {270, always, [](P& p) { return p.setup.row; }},
        {271, always, [](P& p) { return p.setup.routing.input; }},
        {272, always, [](P& p) { return p.setup.routing.output; }},
        {441, always, [](P& p) { return p.routing.position; }},
        {303, free, [](P& p) { return p.maxsk(1); }},
        {306, free, [](P&) { return 1; }},

        // The convolution
        {50, free, nullptr, [](P& p, short engine) { p.setop(engine); }},
        {51, free, nullptr, [](P& p, short engine) { p.setof(engine); }},
        {54, free, nullptr, [](P& p, short count) { p.limitSections(p.setup.sections, count); }},
        {55, always, [](P& p) { return p.program->settings.sectionLimit; }},
        {55, free, nullptr,
         [](P& p, short count) { p.limitSections(p.program->settings.sectionLimit, count); }},
        {74, always, [](P& p) { return p.swap.curve; }},
        {75, always, [](P& p) { return p.convolution.running; }},

        // The program's units
        {112, always, unit(followers, &CoreEnvf::Settings::exponent)},
        {129, always, unit(dynamics, &CoreDynm::Settings::expander)},
        {130, always, unit(dynamics, &CoreDynm::getrc, &CoreDynm::setrc)},
        {138, always, unit(envelopes, &CoreEnv_::Settings::curves)},
        {314, free, [](P& p) { return p.loaded.group.load(); }},

        // Controls and MIDI
        {179, free, nullptr,
         [](P& p, const At& at, short slider) { p.midi.setms(slider, at.index, at.subindex); }},
        {180, always, nullptr, [](P& p, short slider) { p.clients.slider = p.midi.getms(slider); }},
        {194, free, of(controls, &CoreIfce::getcp)},
        {220, free,
         [](P& p, const At& at) -> std::optional<short> {
             const auto* movement = unitAt(p.controlMovements, at.index);
             return movement ? std::optional<short>(*movement) : std::nullopt;
         }},

        // For clients
        {221, free, [](P& p) { return p.messages->getrw(); }},
        {278, free, [](P& p) { return p.clients.chainNumber.load(); },
         [](P& p, short number) { p.clients.chainNumber = number; }},
        {498, free, [](P& p) { return p.chunk.publishedFileNumber.exchange(0); },
         [](P& p, short number) { p.chunk.fileNumber = number; }},
    };
    return table;
}

const CorePrcs::Properties::Table<long>& CorePrcs::Properties::longs()
{
    static const Table<long> table = {
        // Rates; those of the program in microseconds
        {10, booted, [](P& p) { return p.getrc(); },
         [](P& p, long rate) {
             if (rate != p.getrc())
                 p.adjrt(rate);
         }},
        {52, always, nullptr,
         [](P& p, long rate) {
             if (rate == p.setup.programRate)
                 return;
             p.loaded.ownRate = true;
             p.setup.programRate = rate;
             p.adjrt(rate);
         }},
        {281, free, nullptr,
         [](P& p, long frames) {
             constexpr long longestSeconds = 60;    // blocks wait meanwhile
             p.prcss(std::clamp(frames, 0L, longestSeconds * p.rate), 0);
         }},
        {28, booted, [](P& p) { return p.program->streamed.fileRate; }},
        {29, booted, [](P& p) { return p.program->streamed.convertedRate; }},
        {30, booted, [](P& p) { return p.setup.rateConversion; }},
        {30, booted | free, nullptr, [](P& p, long limit) { p.setrc(limit); }},

        // The setup
        {49, free, [](P& p) { return p.setup.trueDummy ? 0 : p.latency; }},
        {65, always, setup(&ProcessorSetup::guiRate)},
        {70, always, setup(&ProcessorSetup::forcedOffset)},
        {236, always, setup(&ProcessorSetup::configuredDspBuffer)},
        {158, always, [](P& p, const At& at) { return p.getfl(at.index); },
         [](P& p, const At& at, long time) { p.setfl(at.index, time); }},

        // The program
        {6, booted, [](P& p) { return p.program->streamed.responses; }},
        {7, booted, setting([](auto& settings) -> auto& { return settings.lookAhead.time; })},
        {61, free, [](P& p) { return p.getts(); }},
        {149, always, [](P& p, const At& at) { return p.program->getod(at.index, 0); }},
        {431, always, nullptr, [](P& p, long delay) { p.loaded.sideDelays[0] = delay; }},
        {432, always, nullptr, [](P& p, long delay) { p.loaded.sideDelays[1] = delay; }},

        // Its units; in samples
        {114, always, unit(followers, &CoreEnvf::Settings::tminattack)},
        {115, always, unit(followers, &CoreEnvf::Settings::tmaxattack)},
        {117, always, unit(followers, &CoreEnvf::Settings::tminrelease)},
        {118, always, unit(followers, &CoreEnvf::Settings::tmaxrelease)},
        {137, always, unit(envelopes, &CoreEnv_::Settings::times)},

        {83, booted, nullptr, [](P& p, long control) { p.clients.wheelControl = CoreButl::toint(control); }},
    };
    return table;
}

int CorePrcs::getbi(int id, const CoreBnst* context)
{
    return Properties::ints().read(*this, id, context).value_or(0);
}

void CorePrcs::setbi(int id, int value, const CoreBnst* context)
{
    Properties::ints().write(*this, id, value, context);
}

short CorePrcs::getbh(int id, const CoreBnst* context)
{
    return Properties::shorts().read(*this, id, context).value_or(0);
}

void CorePrcs::setbh(int id, short value, const CoreBnst* context)
{
    Properties::shorts().write(*this, id, value, context);
}

void CorePrcs::getah(int id, CoreArrt<short>& table)
{
    Properties::shorts().read(*this, id, table);
}

long CorePrcs::getbl(int id, const CoreBnst* context)
{
    return Properties::longs().read(*this, id, context).value_or(0);
}

void CorePrcs::setbl(int id, long value, const CoreBnst* context)
{
    Properties::longs().write(*this, id, value, context);
}

// What stands behind them

void CorePrcs::mdctr(int delayFrames, const CoreMidi::Message& message)
{
    if (!boot.pending)
        mdupd(midi.mdctr(delayFrames, message));
}

int CorePrcs::getpf(int meter)
{
    if (meter != 0 && meter != 1)
        return 0;
    return static_cast<short>(CoreButl::toint(load[meter] * 100 * rate));
}
