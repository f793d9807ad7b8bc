#include "CoreEleq.h"
#include "CoreFrtf.h"
#include "CorePrcsBypass.h"
#include "CorePrcsConvolution.h"
#include "CorePrcsExport.h"
#include "CoreWvfr.h"
#include "WaveItem.h"

// Records the program's response to an impulse, and uses it to equalise the response files.
void CorePrcs::Export::svfs2(const CoreSptr<CoreFsys>& archive, long frameLimit, const ProgramExport& how)
{
    constexpr double flat = 1;
    const int rate = processor.rate;
    const CoreSptr<CorePool>& pool = processor.services.pool;
    const long frames = samplingFrames();
    const long size = 8L * CoreEleq::eqgts(static_cast<int>(frames), 0);
    CoreArpl<double> spectrum, filter;
    for (CoreArpl<double>* values : {&spectrum, &filter})
        values->init_(pool, CorePool::doubles, size, "PRCS");
    CoreFrtf fourier;    // created before eqcal is called, so that eqcal's transform can share its tables
    fourier.init_(size);
    {
        const StereoBuffer response(pool, frames);
        if (!sampleProgram(response))
            throw CoreAnsx("NOT HEARD ALONE");
        const std::span<const double> measured(Stereo(response).left, frames);
        std::span<const double> target = measured;
        CoreEleq::Fit fit{.rate = rate,
                          .bandFraction = 0.005,
                          .edgeFraction = how.eqMode,
                          .edgeReference = how.refFreq,
                          .density = 2,
                          .listed = how.eqListed};
        std::vector<double> impulse;
        if (how.eqMode == flat) {
            impulse.resize(frames);
            impulse[frames / 2] = frqam(pool, measured, how.refFreq, rate);
            target = impulse;
            fit.edgeFraction = 0;
        }
        if (!CoreEleq::eqcal({spectrum.begin(), spectrum.end()}, {filter.begin(), filter.end()}, measured,
                             target, fit))
            throw CoreAnsx("NOTHING HEARD");
    }

    for (const CoreAnsx& name : WaveItem::namesIn(*archive)) {
        const auto used = loadedPart(name);
        const WaveItem wave(archive, name, used ? used->rate : rate);    // at the rate that the program uses
        if (!wave.fits())
            continue;
        // If the program uses a part from within the file, the new wave begins with that part. The program
        // fades the part in from 0, so its first sample is skipped.
        const long begin = used && used->begin > 0 ? std::min(used->begin + 1, wave.frames) : 0;
        const long length = std::min(wave.frames - begin, size);
        const long kept = frameLimit > 0 ? std::min(frameLimit, std::max(length, frames)) : length;
        const StereoBuffer equalised(pool, kept);
        for (short channel = 0; channel < wave.channels; ++channel) {
            CoreButl::movp0(size, length, spectrum.data(), wave.channel(channel).data() + begin);
            fourier.forward(spectrum.data());
            ampfi(filter.data(), spectrum.data(), static_cast<int>(size));
            fourier.inverse(spectrum.data());
            std::copy_n(spectrum.data(), kept, Stereo(equalised)[channel]);
        }
        wave.replace(rate, kept, equalised);
    }
}

// Returns twice the length of the longest response, but at least a second; in samples.
long CorePrcs::Export::samplingFrames()
{
    std::lock_guard hold(processor.settingsLock);
    double longest = 0;    // microseconds
    for (short section = 0; section < processor.convolution->running(); ++section)
        for (const short stage : {0, 1})
            longest = std::max(longest, processor.getod(section, stage));
    return CoreButl::tpfup(processor.rate, CoreButl::tolng(std::max(2 * longest, CoreButl::dCu)));
}

// Fills `response`, except its last block, with the program's response to an impulse. Returns false if the
// program was bypassed, or has also processed blocks of the host.
bool CorePrcs::Export::sampleProgram(const StereoBuffer& response)
{
    constexpr long blockFrames = CoreWvfr::iCfilebufferdim;
    const auto play = [&](Stereo input, Stereo output, long frames) {
        for (long at = 0; at < frames; at += blockFrames)
            processor.prcss({.inputs = {.rows = {input.left + at, input.right + at}, .doubles = true},
                             .outputs = {.rows = {output.left + at, output.right + at}, .doubles = true},
                             .frames = std::min(blockFrames, frames - at),
                             .tempo = 120});
    };
    const auto read = [this](auto value) {
        std::lock_guard hold(processor.blockLock);
        return value();
    };
    const auto place = [this] { return processor.programPath.rings.next; };

    // First plays silence, so that a crossfade with the bypass can end.
    const StereoBuffer impulse(processor.services.pool, response.size());
    play(impulse, response, std::min(read([this] { return processor.bypass->fading(); }), response.size()));
    processor.clean();

    const long frames = response.size() - blockFrames;
    const long begin = read(place);
    Stereo(impulse).left[0] = Stereo(impulse).right[0] = 1;
    play(impulse, response, frames);
    return read(place) - begin == frames;
}
