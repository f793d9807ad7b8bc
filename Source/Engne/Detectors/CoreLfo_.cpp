/*
 * Turns a rate, a phase shift and the passing time into a phase, and sends the waveform's value at
 * that phase to a modulation source. Every change of settings goes through start, which hands them
 * to the parameters, fetches the waveform and restarts the phase. updte then builds on the phase,
 * shift and waveform result of the previous update.
 */
#include "CoreLfo_.h"

#include "Levels.h"

#include <algorithm>

namespace {

uint64_t nextSeed()
{
    static std::atomic<uint64_t> made = 0;
    // Seeds lie 2^32 apart, so an oscillator can count that many updates before its numbers reach
    // the next one's seed.
    return made++ << 32;
}

}

CoreLfo_::CoreLfo_(const CoreSptr<DataSrce>& sources, CoreSptr<CoreSrce> output,
                   CoreSptr<CoreSrce> rateOutput)
    : rate(0, 24, sources), phaseShift(-1, 1, sources), firstNumber(nextSeed()), output(std::move(output)),
      rateOutput(std::move(rateOutput))
{
    start();
}

void CoreLfo_::setvl(const Settings& settings)
{
    current = settings;
    start();
}

void CoreLfo_::setmn(double newRate)
{
    current.minrate = newRate;
    current.maxrate = std::max(current.maxrate, newRate);
    start();
}

void CoreLfo_::setmx(double newRate)
{
    current.maxrate = newRate;
    current.minrate = std::min(current.minrate, newRate);
    start();
}

void CoreLfo_::start()
{
    current.ratequantize = std::max(current.ratequantize, 0.0);
    rate.setsr(current.ratename, current.minrate, current.maxrate);
    phaseShift.setsr(current.phasename, 0, current.phasefactor / 180);
    waveform = DataGfun().getgf(0, current.shape);
    restart();
}

void CoreLfo_::restart()
{
    phase = lastShift = current.phasefactor / 180;
    last = {.number = firstNumber};
}

void CoreLfo_::updte(double seconds, double beatsPerMinute)
{
    double hertz = rate.getvl();
    if (!std::isfinite(hertz))
        hertz = 0;
    // Rounds down to the grid: at 120 beats per minute and a ratequantize of 1, steps is 2 and 1.7
    // Hz becomes 1.5 Hz.
    if (const double steps = beatsPerMinute / 60 * current.ratequantize; steps > 0)
        hertz = std::floor(hertz * steps) / steps;

    // Sources can hold any number. Changes that lead to a huge phase are skipped, as rounding would then lose
    // later small changes.
    constexpr double farthest = 1e9;
    const double shift = phaseShift.actve() ? phaseShift.getvl() : lastShift;
    const double next = phase + (shift - lastShift) + seconds * 2 * hertz;
    // A NaN fails this test too. lastShift then stays as it was, so the next accepted update still
    // applies the whole shift.
    if (std::abs(next) < farthest) {
        phase = next;
        lastShift = shift;
    } else {
        phase = CoreGfun::wrapped(phase);
    }

    last = {CoreGfun::wrapped(phase), waveform->xtfun(phase, 0, &last, false), last.number + 1};
    output->setvl(last.value);
    rateOutput->setvl(toBipolar(hertz / 24));
}
