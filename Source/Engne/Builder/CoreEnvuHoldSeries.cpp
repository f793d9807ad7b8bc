#include "CoreEnvu.h"

#include "CoreButl.h"
#include "CoreEnvf.h"
#include "MeasuredSteps.h"
#include "ModelDocument.h"
#include "NoValue.h"
#include "Report.h"

#include <algorithm>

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

// Selects the steps of the recording that are analysed.
struct Plan {
    Plan(const CoreEnvu::CoreEnlc& enlc, const CoreEnvu::CoreDclc& dclc, int steps)
        : eachHold(enlc.release && dclc.splitmode && dclc.perhold)
    {
        const int times = static_cast<int>(enlc.holdtimes.size());
        levels = times > 0 ? steps / times : steps;
        holds = enlc.release ? times : 1;
        first = last = holds - 1;
        if (eachHold && dclc.firsthold > 0 && dclc.lasthold > 0) {
            first = dclc.firsthold;
            last = std::min(dclc.lasthold, holds - 1);
        }
    }
    bool takes(int hold) const { return hold >= first && hold <= last; }

    const bool eachHold;    // whether each hold time from `first` to `last` gets a model
    int levels, holds;
    int first, last;
};

// Returns the envelope of one step of the test signal.
CoreArry<double> referenceOf(CoreEnvu::CoreEnlc enlc, int level, int hold)
{
    enlc.tonetype = CoreEnvu::constant;
    enlc.levels = 1;
    enlc.holdseries = !enlc.holdtimes.empty();
    if (enlc.release && enlc.holdseries) {    // only the second burst depends on `level`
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
    if (measured.match) {
        describe(enlc, dclc.exptype, *measured.match);
        measured.match->pairs[enlc.release][measured.modelIndex].measurement =
            archive->getdt() + measured.measurement;
    }
    MeasuredSteps steps(archive, measured.measurement, enlc);
    if (!steps.opened())
        throw "NOT READ " + measured.measurement;
    const bool ranged = enlc.release && measured.firstModel <= measured.lastModel;
    if (ranged && (measured.modelIndex < measured.firstModel || measured.modelIndex > measured.lastModel))
        return;

    const Plan plan(enlc, dclc, steps.size());
    const CoreAnsx modelFolder = CoreButl::getfn(measured.modelFile, true) + "\\";
    const auto documentOf = [](const CoreAnsx& name) { return CoreButl::setfx(name, CoreButl::sCextxml); };
    const auto save = [&](const ModelDocument& model, const CoreAnsx& name) {
        if (!measured.dryRun)
            model.save(archive->getdt() + modelFolder + documentOf(name), false, "BLDDP Generating: ", text);
    };

    const CoreArry<CoreAnsx>& templates = dclc.templates;
    ModelDocument summary(templates[CoreDclc::summary]);
    if (!hasValue(templates[CoreDclc::summary]))
        summary.complete(measured.modelTemplate);
    const CoreAnsx ownLevelModel = templates[CoreDclc::levelModel];
    ModelDocument levelModel;
    if (plan.eachHold)
        levelModel = ModelDocument(hasValue(ownLevelModel) ? ownLevelModel : templates[CoreDclc::stepModel]);
    const CoreAnsx element =
        templates[enlc.release && !plan.eachHold ? CoreDclc::releaseElement : CoreDclc::element];

    for (int i = 0; i < plan.levels; ++i) {
        const CoreAnsx label = formatted(sCwriteformat, enlc.levelOf(i));
        const CoreAnsx file =
            CoreButl::rnfle(CoreButl::setfx(measured.measurement, CoreButl::sCextcsv), " " + label, false);
        for (int hold = 0; hold < plan.holds && steps.next(); ++hold) {
            if (!plan.takes(hold))
                continue;
            const MeasuredStep step{.response = steps.samples(),
                                    .reference = referenceOf(enlc, i, hold),
                                    .name = modelFolder + file,
                                    .hold = hold};
            text += "Gain " + label + formatted(" = %.3f dB\n", step.settledGain(enlc));
            CoreAnsx stepModel;
            const double time = blddp(step, measured, enlc, dclc, stepModel, text);
            if (time <= 0)
                continue;

            text += "Value " + label + formatted(" = %.6f s\n", time);
            if (plan.eachHold)
                levelModel.add(CoreButl::getfn(stepModel, false),
                               presentNumber(enlc.holdtimes[hold] * CoreEnvf::dCksfactor), element);
            if (hold < plan.last)
                continue;
            const CoreAnsx level = presentNumber(enlc.levelOf(i));
            if (dclc.splitmode)
                summary.add(documentOf(file), level, element);
            else
                summary.add(file, level);
        }
        if (!levelModel.empty())
            save(levelModel, file);    // this model also lists the elements of all earlier levels
    }
    if (summary.empty())    // doesn't replace an existing model with an empty one
        throw "NOTHING MEASURED " + measured.measurement;
    save(summary, measured.measurement);
}
