#include "CoreEnvu.h"

#include "CoreButl.h"
#include "CoreWavs.h"
#include "Levels.h"

#include <algorithm>

int CoreEnvu::CoreEnlc::samples(double seconds) const
{
    return CoreButl::toint(CoreButl::tpfud(rate, CoreButl::tolng(seconds * CoreButl::dCu)));
}

int CoreEnvu::CoreEnlc::stepSamples() const
{
    return samples(tonelength) + 2 * samples(pause) + (release ? samples(secondlength) : 0);
}

int CoreEnvu::CoreEnlc::windows(double seconds) const
{
    return CoreButl::toint(seconds * CoreButl::dCu / period);
}

std::vector<CoreEnvu::CoreEnlc::Burst> CoreEnvu::CoreEnlc::bursts() const
{
    const bool held = release && holdseries;
    std::vector<Burst> measured;
    int end = 0;
    for (int level = 0; level < levels; ++level)
        for (unsigned hold = 0; hold < (held ? holdtimes.size() : 1); ++hold) {
            const int begin = end + samples(pause) +
                              samples(held      ? holdtimes[hold]
                                      : release ? tonelength
                                                : 0);
            end += stepSamples();
            measured.push_back({begin, end - samples(pause)});
        }
    return measured;
}

void CoreEnvu::ctnmn(CoreArry<double>& signal, const CoreEnlc& tone)
{
    if (tone.release && tone.holdseries)
        ctnpd(signal, tone);
    else
        ctone(signal, tone);
}

bool CoreEnvu::ctnmn(const CoreAnsx& name, const CoreEnlc& tone) const
{
    CoreArry<double> signal;
    ctnmn(signal, tone);
    return CoreWvfw::exprt(archive->getdt() + name, 2, tone.rate, signal.size(), signal.data(), signal.data(),
                           tone.tonedouble);
}

void CoreEnvu::ctone(CoreArry<double>& signal, const CoreEnlc& tone)
{
    const long step = tone.stepSamples();
    const long first = tone.samples(tone.tonelength);
    signal.init_(static_cast<unsigned>(std::max(tone.levels, 0) * step));

    for (int i = 0; i < tone.levels; ++i) {
        double* burst = signal.data() + i * step + tone.samples(tone.pause);
        const double amplitude = gainOf(tone.levelOf(i));
        ctone({burst, burst + first}, tone, amplitude);
        if (tone.release)
            ctone({burst + first, burst + first + tone.samples(tone.secondlength)}, tone,
                  amplitude * gainOf(tone.secondoffset));
    }
}

void CoreEnvu::ctnpd(CoreArry<double>& signal, const CoreEnlc& tone)
{
    const long pause = tone.samples(tone.pause);
    const long bursts = tone.samples(tone.tonelength) + tone.samples(tone.secondlength);
    const long step = bursts + 2 * pause;
    signal.init_(static_cast<unsigned>(std::max(tone.levels, 0) * tone.holdtimes.size() * step));

    double* burst = signal.data() + pause;
    for (int i = 0; i < tone.levels; ++i)
        for (const double holdtime : tone.holdtimes) {
            double* change = burst + std::min<long>(tone.samples(holdtime), bursts);
            ctone({burst, change}, tone, gainOf(tone.startlevel));
            ctone({change, burst + bursts}, tone, gainOf(tone.levelOf(i) + tone.secondoffset));
            burst += step;
        }
}

void CoreEnvu::ctone(std::span<double> burst, const CoreEnlc& tone, double amplitude)
{
    if (tone.tonetype == whiteNoise)
        CoreButl::whtns(burst.data(), static_cast<int>(burst.size()), amplitude);
    if (tone.tonetype == constant)
        std::ranges::fill(burst, amplitude);
    if (tone.tonetype != square && tone.tonetype != sine)
        return;

    const double turn = 2 / CoreButl::tpfud(tone.rate, tone.period);
    for (size_t i = 0; i < burst.size(); ++i) {
        const double wave = std::sin(i * CoreButl::dCpi * turn);
        burst[i] = amplitude * (tone.tonetype == square ? signOf(wave) : wave);
    }
}

int CoreEnvu::tstrt(std::span<const double> data, int from)
{
    constexpr double onset = CoreButl::dCnoisefloorsynchronization + CoreButl::dCrangesynchronization;
    int i = from;
    while (i < std::ssize(data) && !(decibelsOf(data[i]) > onset))
        ++i;
    return i;
}

int CoreEnvu::tlocl(std::span<const double> data, int from, bool rising, double threshold)
{
    double furthest = rising ? 1 : 0;
    int i = from;
    for (; i < std::ssize(data); ++i) {
        furthest = rising ? std::min(furthest, data[i]) : std::max(furthest, data[i]);
        if (std::abs(data[i] - furthest) > threshold)
            break;
    }
    return std::min<int>(i, data.size());
}
