#include "CoreEnvu.h"

#include "CoreButl.h"
#include "CoreEnvf.h"
#include "MeasuredSteps.h"
#include "ModelDocument.h"

#include <algorithm>
#include <optional>

namespace {

void describe(const CoreEnvu::CoreEnlc& enlc, int exptype, CoreEnvu::CoreUmtc& match)
{
    CoreEnvu::CoreEnlc& settings = match.settings;
    settings.tonetype = enlc.tonetype;
    settings.rate = enlc.rate;
    settings.period = enlc.period;
    settings.tonelength = enlc.tonelength;
    settings.secondlength = enlc.secondlength;
    settings.pause = enlc.pause;
    settings.levels = enlc.levels;
    settings.levelstep = enlc.levelstep;
    settings.secondoffset = enlc.secondoffset;
    settings.holdseries = enlc.holdseries;
    settings.kscale = enlc.kscale;
    if (!enlc.holdtimes.empty()) {
        settings.holdtimes.init_(1);
        settings.holdtimes[0] = enlc.holdtimes[0];
    }
    match.modelsettings.exptype = exptype;
}

// The envelope of one step of the test signal.
CoreArry<double> referenceOf(CoreEnvu::CoreEnlc enlc, int level, int hold)
{
    enlc.tonetype = CoreEnvu::constant;
    enlc.levels = 1;
    enlc.holdseries = !enlc.holdtimes.empty();
    if (enlc.release && enlc.holdseries) {    // the first burst is as loud in each step
        enlc.secondoffset -= level * enlc.levelstep;
        const double holdtime = enlc.holdtimes[hold];
        enlc.holdtimes.init_(1);
        enlc.holdtimes[0] = holdtime;
    } else {
        enlc.startlevel = enlc.levelOf(level);
    }
    CoreArry<double> envelope;
    CoreEnvu::ctnmn(envelope, enlc);
    return envelope;
}

}

void CoreEnvu::blddp(const Measurement& measured, const CoreEnlc& enlc, const CoreDclc& dclc,
                     CoreAnsx& text) const
{
    const CoreAnsx dataFolder = archive->getdt();
    if (measured.match) {
        describe(enlc, dclc.exptype, *measured.match);
        measured.match->pairs[enlc.release][measured.modelIndex].measurement =
            dataFolder + measured.measurement;
    }

    MeasuredSteps steps(archive, measured.measurement, enlc);
    if (!steps.opened())
        throw "NOT READ " + measured.measurement;
    const bool ranged = enlc.release && measured.firstModel <= measured.lastModel;
    if (ranged && (measured.modelIndex < measured.firstModel || measured.modelIndex > measured.lastModel))
        return;

    const int holdTimes = static_cast<int>(enlc.holdtimes.size());
    const int levels = holdTimes > 0 ? steps.size() / holdTimes : steps.size();
    const int holds = enlc.release ? holdTimes : 1;
    const bool splitHolds = dclc.splitmode && dclc.perhold;
    const bool modelOfEachHold = enlc.release && splitHolds;
    const bool someHolds = splitHolds && dclc.firsthold > 0 && dclc.lasthold > 0;

    const CoreAnsx modelFolder = CoreButl::getfn(measured.modelFile, true) + "\\";
    const CoreAnsx values = CoreButl::setfx(measured.measurement, CoreButl::sCextcsv);
    const auto documentOf = [](const CoreAnsx& name) { return CoreButl::setfx(name, CoreButl::sCextxml); };
    const CoreAnsx announcement = "BLDDP Generating: ";
    const auto given = [&](int index) { return dclc.templates[index] != "" && dclc.templates[index] != "0"; };

    const int elementTemplate = !enlc.release || modelOfEachHold ? 3 : 2;
    ModelDocument summary(dclc.templates[1]);
    if (!given(1))
        summary.complete(measured.modelTemplate);
    // It keeps growing: each level's document also lists the levels before it.
    ModelDocument levelModel(modelOfEachHold ? dclc.templates[given(5) ? 5 : 4] : CoreAnsx());

    for (int i = 0; i < levels; ++i) {
        const CoreAnsx label = formatted(sCwriteformat, enlc.levelOf(i));
        const CoreAnsx file = CoreButl::rnfle(values, " " + label, false);
        for (int hold = 0; hold < holds && steps.next(); ++hold) {
            const bool last = hold == holds - 1;
            const bool wanted =
                someHolds && enlc.release ? hold >= dclc.firsthold && hold <= dclc.lasthold : last;
            if (!wanted)
                continue;

            const MeasuredStep step{.response = steps.samples(),
                                    .reference = referenceOf(enlc, i, hold),
                                    .name = modelFolder + file,
                                    .hold = hold};
            CoreAnsx stepModel;
            const double time = blddp(step, measured, enlc, dclc, stepModel, text);
            if (time <= 0)
                continue;
            text += "Value " + label + formatted(" = %.6f s\n", time);
            if (modelOfEachHold)
                levelModel.add(CoreButl::getfn(stepModel, false),
                               presentNumber(enlc.holdtimes[hold] * CoreEnvf::dCksfactor), dclc.templates[3]);
            if (last)
                summary.add(dclc.splitmode ? documentOf(file) : file, presentNumber(enlc.levelOf(i)),
                            dclc.splitmode ? dclc.templates[elementTemplate] : CoreAnsx());
        }
        if (modelOfEachHold && !measured.dryRun)
            levelModel.save(dataFolder + modelFolder + documentOf(file), false, announcement, text);
    }
    if (levels > 0 && !measured.dryRun)
        summary.save(dataFolder + modelFolder + documentOf(measured.measurement), false, announcement, text);
}
