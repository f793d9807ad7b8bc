#include "CoreFrtf.h"
#include "CorePrcsExport.h"
#include "DataRtcv.h"
#include "Levels.h"
#include "WaveItem.h"

// Measures a program's recorded responses, and changes them for an export.

// Decay times

double CorePrcs::Export::wavrt(double decibels)
{
    double longest = 0;
    const auto archive = copyFiles();
    for (const CoreAnsx& name : WaveItem::namesIn(*archive))
        longest = std::max(longest, wavrt(archive, name, decibels) * 0.001);
    return longest;
}

double CorePrcs::Export::wavrt(const CoreSptr<CoreFsys>& archive, const CoreAnsx& name, double decibels)
{
    const WaveItem wave(archive, name);
    const auto samples = wave.channel(0);
    long peak = 0;
    double highest = 0;
    for (long i = 0; i < std::ssize(samples); ++i)
        if (samples[i] > highest) {
            highest = samples[i];
            peak = i;
        }

    const double threshold = gainOf(decibelsOf(highest) - decibels);
    long end = std::ssize(samples) - 1;
    while (end >= 0 && !(samples[end] > threshold))
        --end;
    return CoreButl::upftp(wave.rate, end - peak);
}

// Levels at a frequency

// Convolves the response with a tone, and returns the peak, which doesn't depend on the response's delay.
double CorePrcs::Export::frqam(const CoreSptr<CorePool>& pool, std::span<const double> response,
                               int frequency, int rate)
{
    const long count = std::ssize(response);
    if (count < 2)
        return 0;
    CoreFrtf fourier;
    fourier.init_(CoreButl::getp2(2 * count - 1));
    CoreArpl<double> tone, sound;
    for (CoreArpl<double>* values : {&tone, &sound})
        values->init_(pool, CorePool::doubles, fourier.size(), "PRCS");

    const double step = 2 * CoreButl::dCpi * frequency / rate;
    for (long i = 0; i < count; ++i)
        tone[i] = std::sin(step * i);
    CoreRtcv::flblk(count, tone.data(), 1, false);
    std::ranges::copy(response, sound.begin());

    fourier.forward(tone.data());
    fourier.forward(sound.data());
    ampfi(tone.data(), sound.data(), static_cast<int>(fourier.size()));
    fourier.inverse(sound.data());
    return CoreButl::getgn(sound.data(), 0, fourier.size());
}

void CorePrcs::Export::svfdr(const CoreSptr<CoreFsys>& archive, int frames, int refFreq)
{
    for (const CoreAnsx& name : WaveItem::namesIn(*archive))
        mkedr(archive, name, frames, refFreq);
}

void CorePrcs::Export::mkedr(const CoreSptr<CoreFsys>& archive, const CoreAnsx& name, int frames, int refFreq)
{
    const WaveItem wave(archive, name);
    if (!wave.fits())
        return;
    const StereoBuffer impulse(archive->getpl(), frames);
    const Stereo to = impulse;
    for (short channel = 0; channel < wave.channels; ++channel)
        to[channel][frames / 2] = frqam(archive->getpl(), wave.channel(channel), refFreq, wave.rate);
    wave.replace(wave.rate, frames, impulse);
}

// Cutting

void CorePrcs::Export::svfwl(const CoreSptr<CoreFsys>& archive, int length, int newRate)
{
    if (length >= 0)
        for (const CoreAnsx& name : WaveItem::namesIn(*archive))
            cutwl(archive, name, length, newRate);
}

// Cuts a wave so that it begins with the part that the program uses. If the program doesn't use the wave,
// keeps the part around the loudest sample.
void CorePrcs::Export::cutwl(const CoreSptr<CoreFsys>& archive, const CoreAnsx& name, long length,
                             int newRate)
{
    const WaveItem wave(archive, name, newRate);
    const bool rewrites = newRate >= 0 && newRate != wave.fileRate;
    long frames = CoreButl::tpfup(wave.rate, length);
    if (!wave.fits() || (!rewrites && wave.frames <= frames))
        return;

    long begin;
    if (const auto used = loadedPart(name)) {
        const auto place = [&](long sample) {
            return std::clamp(static_cast<long>(static_cast<__int128_t>(sample) * wave.rate / used->rate), 0L,
                              wave.frames);
        };
        begin = place(used->begin);
        frames = length == 0 ? place(used->end) - begin : std::min(wave.frames - begin, frames);
    } else {
        const auto left = wave.channel(0);
        const long peak =
            std::ranges::max_element(left, {}, [](double sample) { return std::abs(sample); }) - left.begin();
        frames = std::min(frames, wave.frames);
        begin = std::clamp(peak - frames / 2, 0L, wave.frames - frames);
    }
    wave.replace(wave.rate, frames, Stereo(wave.samples) + begin);
}

std::optional<CoreVctr::FilePart> CorePrcs::Export::loadedPart(const CoreAnsx& file)
{
    std::lock_guard hold(processor.settingsLock);
    return processor.program->getrz(file);
}
