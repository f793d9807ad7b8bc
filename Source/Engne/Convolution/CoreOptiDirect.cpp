#include "CoreButl.h"
#include "CoreFrtf.h"
#include "CoreFrty.h"
#include "CoreOpti.h"
#include "SimdInterface.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace {

// The sums to come of both channels, laid out as SimdInterface.h describes a ring.
struct Rings {
    void init(const CoreFflc& section)
    {
        taps = position = std::max(section.firstLength, 0L);
        for (auto& channel : sums)
            channel.init_(section.pool, CorePool::doubles, 3 * taps, "CNV0");
    }
    void clear()
    {
        for (auto& channel : sums)
            std::ranges::fill(channel, 0.0);
    }
    void play(Stereo out, long frames)    // what is due, without any input
    {
        for (long frame = 0; frame < frames; ++frame, advance(1))
            for (int channel : {0, 1}) {
                double* const sum = &sums[channel][position];
                out[channel][frame] = std::exchange(*sum, 0.0);
                sum[taps] = 0;
            }
    }
    void advance(int samples)
    {
        position += samples;
        if (position >= 2 * taps)
            position -= taps;
    }

    long taps = 0;
    long position = 0;
    CoreArpl<double> sums[2];
};

// The ways to move the sound on by a sample or two.

template <auto accumulate>
void eachChannel(Stereo in, Stereo out, Stereo response, Rings& rings)
{
    for (int channel : {0, 1}) {
        double* sums = rings.sums[channel].data();
        accumulate(rings.taps, rings.position, in[channel], response[channel], sums);
        *out[channel] = sums[rings.position];
        sums[rings.position] = sums[rings.position + rings.taps] = 0.0;
    }
}

template <auto step>
void bothChannels(Stereo in, Stereo out, Stereo response, Rings& rings)
{
    step(in.left, in.right, out.left, out.right, response.left, response.right, rings.sums[0].data(),
         rings.sums[1].data(), rings.taps, rings.position, nullptr);
}

template <auto step>
void twoSamples(Stereo in, Stereo out, Stereo response, Rings& rings)
{
    for (int channel : {0, 1})
        step(in[channel], out[channel], response[channel], rings.sums[channel].data(), rings.taps,
             rings.position);
}

void accumulatePlainly(long taps, long position, const double* input, const double* response, double* ring)
{
    double* sums = ring + position;
    double* mirror = sums - taps;
    for (long tap = 0; tap < taps; ++tap)
        mirror[tap] = sums[tap] += *input * response[tap];
}

// The same sum for whole pieces, by way of their spectra. The transforms are as short as they are the
// quickest, so a longer response takes several of them.
class PieceSpectra {
public:
    void init(const CoreFflc& section)
    {
        taps = section.firstLength;
        if (taps < fewestTaps)
            return;
        transform.init_(points);
        most =
            std::clamp(taps / 10 + 1, 32L, 192L);    // such as come between the updates of a lively program
        part = points - most + 1;
        parts = (taps + part - 1) / part;
        for (auto& channel : responses)
            channel.init_(section.pool, CorePool::doubles, parts * points, "CNV0");
        for (auto* array : {&piece, &product})
            array->init_(section.pool, CorePool::doubles, points, "CNV0");
        result.init_(section.pool, CorePool::doubles, parts * part + points, "CNV0");
        for (int channel = 0; channel < 2; ++channel)
            sums.emplace_back(section.pool, static_cast<int>(result.size()));
    }
    bool pays(long frames) const { return taps >= fewestTaps && frames >= fewestFrames; }

    void hear(Stereo in, Stereo response, long frames, bool responseChanged)
    {
        for (int channel : {0, 1}) {
            if (responseChanged)
                for (long i = 0; i < parts; ++i)
                    analyse(response[channel] + i * part, std::min(part, taps - i * part),
                            spectrum(channel, i));

            const double* const samples = in[channel];
            if (std::all_of(samples, samples + frames, [](double sample) { return sample == 0; }))
                continue;
            analyse(samples, frames, piece.data());
            std::ranges::fill(result, 0.0);
            for (long i = 0; i < parts; ++i) {
                ampf_(piece.data(), spectrum(channel, i), product.data(), points);
                transform.inverse(product.data());
                aafi_(product.data(), result.data() + i * part, points);
            }
            sums[channel].prcss(result.data(), static_cast<int>(taps + frames - 1));
        }
    }
    void play(Stereo out, long frames)    // adds what is due now
    {
        for (size_t channel = 0; channel < sums.size(); ++channel)
            sums[channel].copy_(out[static_cast<int>(channel)], static_cast<int>(frames));
    }
    void clear()
    {
        for (auto& channel : sums)
            channel.clear();
    }

    long most = 0;    // frames at a time

private:
    static constexpr long fewestTaps = 64, fewestFrames = 16;
    static constexpr int points = 512;

    double* spectrum(int channel, long i) { return &responses[channel][i * points]; }
    void analyse(const double* samples, long count, double* spectrum) const
    {
        CoreButl::movp0(points, count, spectrum, samples);
        transform.forward(spectrum);
    }

    long taps = 0, part = 0, parts = 0;    // of the response
    CoreFrtf transform;
    CoreArpl<double> piece, product, result, responses[2];
    std::vector<CoreFrty> sums;
};

// The default engine takes whole pieces where that is quicker.
template <int samples, auto step, bool takesPieces = false>
class DirectKernel final : public Kernel {
public:
    std::optional<long> init(const CoreFflc& section) override
    {
        rings.init(section);
        if (takesPieces)
            pieces.init(section);
        return rings.taps;
    }
    void clear(bool) override
    {
        rings.clear();
        pieces.clear();
    }

    void process(const CoreFfxt& call) override
    {
        if (rings.taps == 0) {
            CoreButl::setp0(call.frames, call.output.left);
            CoreButl::setp0(call.frames, call.output.right);
            return;
        }
        for (long frame = 0; frame < call.frames;) {
            const Stereo in = call.input + frame, out = call.output + frame;
            if (pieces.pays(call.frames - frame)) {
                const long count = std::min(call.frames - frame, pieces.most);
                rings.play(out, count);
                pieces.hear(in, call.response, count, std::exchange(*call.responseChanged, false) || fresh);
                fresh = false;
                pieces.play(out, count);
                frame += count;
                continue;
            }
            const bool fits = samples == 1 || (frame + samples <= call.frames && evenPlace());
            if (fits)
                step(in, out, call.response, rings);
            else
                eachChannel<asmbridge_cnvm4>(in, out, call.response, rings);
            const int moved = fits ? samples : 1;
            rings.advance(moved);
            pieces.play(out, moved);
            frame += moved;
        }
    }

private:
    bool evenPlace() const { return rings.taps % 2 == 0 && rings.position % 2 == 0; }

    Rings rings;
    PieceSpectra pieces;
    bool fresh = true;    // the pieces have no response yet
};

// One tap: a gain, and a delay of the tap's offset.
class GainKernel final : public Kernel {
public:
    std::optional<long> init(const CoreFflc& section) override
    {
        for (auto& channel : line)
            channel.init_(section.pool, CorePool::doubles, section.firstLength, "CNV0");
        return std::max(section.firstLength, 0L);
    }
    void clear(bool) override
    {
        for (auto& channel : line)
            std::ranges::fill(channel, 0.0);
    }

    void process(const CoreFfxt& call) override
    {
        const long taps = line[0].size();
        const long tap = call.tapOffset;
        const bool heard = tap >= 0 && tap < taps;
        for (long frame = 0; frame < call.frames; ++frame) {
            for (int channel : {0, 1}) {
                double& input = call.input[channel][frame];
                double& output = call.output[channel][frame];
                input = CoreButl::flush(input);
                if (heard)
                    line[channel][(now + tap) % taps] = input * call.response[channel][tap];
                output = heard ? std::exchange(line[channel][now], 0.0) : 0.0;
            }
            now = taps ? (now + 1) % taps : 0;
        }
    }

private:
    CoreArpl<double> line[2];
    long now = 0;
};

template <class T>
CoreOpti::Made make()
{
    return std::make_unique<T>();
}

}

CoreOpti::Made CoreOpti::cnvs0()
{
    return make<DirectKernel<1, eachChannel<accumulatePlainly>>>();
}
CoreOpti::Made CoreOpti::cnvs1()
{
    return make<DirectKernel<1, bothChannels<asmbridge_cnvs1>>>();
}
CoreOpti::Made CoreOpti::cnvs2()
{
    return make<DirectKernel<2, twoSamples<asmbridge_cnvm2>>>();
}
CoreOpti::Made CoreOpti::cnvs4()
{
    return make<DirectKernel<1, eachChannel<asmbridge_cnvm4>, true>>();
}
CoreOpti::Made CoreOpti::cnvs5()
{
    return make<DirectKernel<1, bothChannels<asmbridge_cnvs5>>>();
}
CoreOpti::Made CoreOpti::cnvs6()
{
    return make<DirectKernel<2, twoSamples<asmbridge_cnvm6>>>();
}
CoreOpti::Made CoreOpti::cns18()
{
    return make<GainKernel>();
}
