#include "CorePrcsProcessing.h"

#include "Clock.h"
#include "CorePrcsBypass.h"
#include "CorePrcsConvolution.h"

#include <algorithm>
#include <cmath>

namespace {

template <class Blenders>
void blend(Blenders& blenders, Stereo samples, long count, long glide)
{
    for (CoreBfun& blender : blenders)
        blender.prcss(samples.left, samples.right, static_cast<int>(count), glide);
}

void clip(const CorePfun& clipper, Stereo samples, long count)
{
    for (const int channel : {0, 1})
        clipper.prcss(samples[channel], static_cast<int>(count));
}

bool within(double sample, double limit)    // returns false for NaN
{
    return std::abs(sample) <= limit;
}

}

CorePrcs::Processing::Processing(CorePrcs& processor)
    : processor(processor), setup(processor.setup), program(*processor.program),
      road(processor.programPath.road), rings(processor.programPath.rings),
      convolution(*processor.convolution), feedback(processor.services.pool, setup.collectedBlock),
      response(processor.services.pool, setup.collectedBlock),
      work(processor.services.pool, setup.collectedBlock)
{
}

void CorePrcs::Processing::restart()
{
    course = {};
    feedback.clear();
}

void CorePrcs::Processing::settle(const ProgramGains& gains)
{
    course.levels = handOver.gains = gains;
    course.outputPad.settle(gains.outputPad);
    course.lateTrim.settle(gains.lateTrim);
    course.responseTrims.settle(gains.response);
    course.lateOutputTrim.settle(gains.lateOutputTrim);
    course.dryTrim.settle(gains.dryTrim);
    course.outputControl.settle(gains.outputControl);
    course.feedbackGain.settle(program.getrf() * gains.inputTrim * gains.lateTrim);
    course.dryGain.settle(program.getry());
    course.wetGain.settle(wet());
    if (road.gains[0])
        course.blockGains.settle({*road.gains[0], *road.gains[1]});
    for (auto* blenders : {&program.units.blenders, &program.units.inputBlenders})
        std::ranges::for_each(*blenders, &CoreBfun::settle);
}

long CorePrcs::Processing::lookAhead()
{
    // LOOKAHEADDISPLACEMENT can be longer than the latency that the setup reserves. The host hasn't sent the
    // sound behind that yet.
    return course.lookAhead = std::min(program.lookAhead(), rings.ahead);
}

void CorePrcs::Processing::passTime(long frames, double tempo)
{
    long& left = course.left.program;
    const long period = processor.programRate.periods().program;
    for (left -= frames; left <= 0; left += period)
        program.updte({.samples = static_cast<double>(period), .beatsPerMinute = tempo});
}

// For the audio thread; the worker thread also calls run

void CorePrcs::Processing::take(const HandOver& next)
{
    const bool lateTrimRises = next.gains.lateTrim > handOver.gains.lateTrim;
    handOver = next;
    if (!setup.gainPadInTrimSync || lateTrimRises)
        course.levels = handOver.gains;
}

void CorePrcs::Processing::workAhead(long arrived, long waiting)
{
    processor.loads.processor.setmp(true, 0);
    program.mixOn(arrived);
    convolution.ahead(static_cast<int>(waiting));
    processor.loads.processor.setmp(false, 0);
}

void CorePrcs::Processing::run()
{
    processor.loads.processor.setmp(true, 0);
    program.mixOn(handOver.arrived);
    convolution.setOffline(handOver.offline);
    course.clipping = false;

    const long end = handOver.begin + handOver.frames;
    for (long at = handOver.begin; at < end;) {
        update();
        const long count = untilUpdate(at, end);
        if (road.feedback)
            addFeedback(at, count);
        shapeInput(at, count);
        convolve(at, count);
        shapeOutput(at, count);
        listen(at, count);

        if (at == handOver.begin)    // only the first part of a run can have the old output gains
            course.levels = handOver.gains;
        course.left.program -= count;
        course.left.process -= count;
        course.left.mix -= count;
        at += count;
    }

    processor.meters->publish(handOver.frames);
    processor.loads.processor.setmp(false, static_cast<int>(handOver.frames));
    processor.loads.gpu.setms(static_cast<int>(handOver.frames));
}

// The updates

void CorePrcs::Processing::update()
{
    UpdatePeriods& left = course.left;
    const UpdatePeriods& periods = handOver.periods;
    if (mixes() && left.mix <= 0) {
        left.mix = periods.mix;
        --mixCyclesLeft;
        program.updte({.force = true, .hold = true, .firstWaits = convolution.fades()});
    }
    while (left.program <= 0) {
        left.program += periods.program;
        program.updte({.samples = static_cast<double>(periods.program),
                       .outputSample = course.lastOutput,
                       .beatsPerMinute = handOver.tempo,
                       .force = handOver.fading,
                       .firstWaits = !convolution.mixesNext(periods.program)});
    }
    convolution.changeKernels();
    while (left.process <= 0) {
        left.process += periods.process;
        updateInputs();
    }
}

void CorePrcs::Processing::updateInputs()
{
    const ProgramGains& gains = handOver.gains;
    course.feedbackGain.aim(program.getrf() * gains.inputTrim * gains.lateTrim);
    course.feedbackHeld = false;
    course.dryGain.aim(program.getry(), handOver.periods.process);
    course.wetGain.aim(wet(), handOver.periods.process);    // glides in the same time as the dry gain
    if (program.getab() > 0)
        lookAhead();
    processor.meters->tell();
}

// Returns how many samples to process at once: at most the samples until the next update, rounded up to a
// multiple of the shortest length that can be processed.
long CorePrcs::Processing::untilUpdate(long at, long end) const
{
    const UpdatePeriods& left = course.left;
    long count = std::min(left.program, left.process);
    if (mixes())
        count = std::clamp(left.mix, 1L, count);
    count = convolution.untilChange(count);

    const long row = rings.input.size() - at % rings.input.size();
    long most = std::min<long>({end - at, row, work.size()});
    // Processing changes the input in the ring, but followers with a look-ahead should read it unchanged. So
    // with a look-ahead, at most one piece is processed at once: the shortest input that suits all
    // algorithms. With GAINPADINTRIMSYNC, the first piece is processed alone, as the output's gains can
    // change after it.
    const bool inputChanges = road.inputBlenders || road.inputClipper || setup.gainPadInTrimSync;
    const bool levelsWait = setup.gainPadInTrimSync && at == handOver.begin;
    if (levelsWait || ((road.feedback || inputChanges) && course.lookAhead > 0))
        most = std::min(most, convolution.piece());
    if (road.feedback)
        most = std::min(most, convolution.loop());

    const long shortest = std::min(processor.programPath.quantum, convolution.piece());    // 1: zero latency
    return std::min((count + shortest - 1) / shortest * shortest, most);
}

// Returns in how many samples a blender reaches its new coefficients. What followers hear ahead of the sound
// can wait for an update for one period, and the glide takes another. If the look-ahead isn't longer than
// that, blenders jump: with a glide, a limiter would let peaks through.
long CorePrcs::Processing::blenderGlide() const
{
    const long period = handOver.periods.program;
    return course.lookAhead > 0 && course.lookAhead <= 2 * period ? 0 : period;
}

// The way of the sound

void CorePrcs::Processing::addFeedback(long at, long count)
{
    double* const gains = Stereo(work).left;
    std::fill_n(gains, count, 1.0);
    course.feedbackGain.amplify(gains, count);
    feedback.forRows(at - convolution.loop(), count, [&](Stereo last, long done, long length) {
        const Stereo in = rings.input.at(at + done);
        for (const int channel : {0, 1})
            for (long i = 0; i < length; ++i) {
                const double gain = gains[done + i];
                const bool crossed = setup.feedbackForcePingPong && gain <= 0;
                const double* from = last[crossed ? 1 - channel : road.feedbackFrom[channel]];
                in[channel][i] += from[i] * (crossed ? -gain : gain * road.feedbackSign);
            }
    });
}

void CorePrcs::Processing::shapeInput(long at, long count)
{
    const Stereo in = rings.input.at(at);
    course.lateTrim.aim(handOver.gains.lateTrim, handOver.periods.program);
    course.lateTrim.amplify(in, count);
    if (road.inputBlenders)
        blend(program.units.inputBlenders, in, count, blenderGlide());
    if (road.inputClipper)
        clip(program.units.inputClipper, in, count);
}

void CorePrcs::Processing::convolve(long at, long count)
{
    const Stereo in = rings.input.at(at), out = response;
    if (!road.gains[0]) {
        convolution.play(in, out, work, count);
        return;
    }
    std::copy_n(in.left, count, out.left);
    std::copy_n(in.right, count, out.right);
    course.blockGains.aim({*road.gains[0], *road.gains[1]}, handOver.periods.program);
    course.blockGains.amplify(out, count);
}

void CorePrcs::Processing::shapeOutput(long at, long count)
{
    const ProgramGains& levels = course.levels;
    ProgramUnits& units = program.units;
    const Stereo wet = response, out = rings.output.at(at);

    const long period = handOver.periods.program;
    course.responseTrims.aim(levels.response, period);
    course.responseTrims.amplify(wet, count);
    course.outputPad.aim(levels.outputPad);
    course.outputPad.amplify(wet, count);
    if (road.blenders == ProgramRoad::beforeGain)
        blend(units.blenders, wet, count, blenderGlide());

    course.outputControl.aim(levels.outputControl);
    const ControlGain control = course.outputControl;
    for (const int channel : {0, 1})
        std::copy_n(wet[channel], count, out[channel]);
    course.lateOutputTrim.aim(levels.lateOutputTrim, period);
    course.lateOutputTrim.amplify(out, count);
    course.wetGain.amplify(out, count);
    course.outputControl.amplify(out, count);
    if (road.blenders == ProgramRoad::afterGain)
        blend(units.blenders, out, count, blenderGlide());
    if (road.dry)
        addDry(at, count, control);

    if (road.outputClipper)
        clip(units.clipper, out, count);
    if (road.blenders == ProgramRoad::last)
        blend(units.blenders, out, count, blenderGlide());
    if (road.delayer)
        for (long i = 0; i < count; ++i)
            program.units.delayer.prcss(out.left[i], out.right[i]);
    protect(out, count);

    if (road.feedback)
        keepFeedback(at, count);
    if (road.delayer)
        for (long i = 0; i < count; ++i)
            program.units.delayer.makeUp(out.left[i], out.right[i]);
    course.lastOutput = out.left[count - 1];
}

void CorePrcs::Processing::addDry(long at, long count, ControlGain control)
{
    course.dryTrim.aim(course.levels.dryTrim, handOver.periods.program);
    const Stereo out = rings.output.at(at), added = work;
    rings.input.forRows(at - convolution.offset(), count, [&](Stereo dry, long done, long length) {
        for (const int channel : {0, 1})
            std::copy_n(dry[channel], length, added[channel]);
        course.dryTrim.amplify(added, length);
        course.dryGain.amplify(added, length);
        control.amplify(added, length);
        for (const int channel : {0, 1})
            for (long i = 0; i < length; ++i) {
                double& sample = out[channel][done + i];
                sample += added[channel][i];
                if (road.dryFloor && sample < 0)
                    sample = dry[channel][i];
            }
    });
}

// Reports samples above 1 as an overload, and clips those that are above the ceiling.
void CorePrcs::Processing::protect(Stereo out, long count)
{
    bool loud = false;
    for (long i = 0; i < count; ++i)
        loud |= !within(out.left[i], 1) | !within(out.right[i], 1);
    if (loud) {
        processor.overload.happened = true;
        processor.overload.time = steadySeconds();
    }
    if (!loud && !course.clipping)
        return;

    const double ceiling = processor.bypass->path.ceiling;
    for (long i = 0; i < count; ++i) {
        course.clipping |= !within(out.left[i], ceiling) || !within(out.right[i], ceiling);
        if (course.clipping)
            for (const int channel : {0, 1})
                out[channel][i] = clipped(out[channel][i], ceiling);
    }
}

// Keeps the output for the feedback. After a sample above 1, the feedback fades until updateInputs runs.
void CorePrcs::Processing::keepFeedback(long at, long count)
{
    constexpr double fall = 1.0 / 16, rise = 1.0 / 512;    // per sample
    const Stereo out = rings.output.at(at);
    feedback.forRows(at, count, [&](Stereo row, long done, long length) {
        double& share = course.feedbackShare;
        for (long i = 0; i < length; ++i) {
            course.feedbackHeld |= !within(out.left[done + i], 1) | !within(out.right[done + i], 1);
            share += course.feedbackHeld ? -share * fall : (1 - share) * rise;
            for (const int channel : {0, 1})
                row[channel][i] = share * out[channel][done + i];
        }
    });
}

// Passes the sound to the meters and followers. With a look-ahead, followers get the input before it is
// processed.
void CorePrcs::Processing::listen(long at, long count)
{
    const Stereo wet = response, ahead = work;
    // Followers with a look-ahead also get input that shapeInput hasn't trimmed yet, so it is trimmed here.
    const double trim = handOver.gains.lateTrim;
    const long trimmed = std::max(count - course.lookAhead, 0L);
    rings.input.forRows(at + course.lookAhead, count, [&](Stereo row, long done, long length) {
        if (trim != 1 && trimmed < done + length) {
            for (const int channel : {0, 1}) {
                std::copy_n(row[channel], length, ahead[channel]);
                for (long i = std::max(trimmed - done, 0L); i < length; ++i)
                    ahead[channel][i] *= trim;
            }
            row = ahead;
        }
        program.setef(row, wet + done, length, handOver.sideChain);
    });
    if (handOver.sideChain)
        rings.sideChain.forRows(at + course.lookAhead, count, [&](Stereo row, long done, long length) {
            program.setes(row, wet + done, length);
        });

    LevelMeters& meters = *processor.meters;
    meters.feed(LevelMeters::wetMono, wet, count);
    if (!meters.running())
        return;
    const Stereo in = rings.input.at(at), out = rings.output.at(at);
    meters.feed(LevelMeters::inputLeft, in.left, count);
    meters.feed(LevelMeters::inputRight, in.right, count);
    meters.feed(LevelMeters::outputLeft, out.left, count);
    meters.feed(LevelMeters::outputRight, out.right, count);
    meters.feed(LevelMeters::inputMono, in, count);
}
