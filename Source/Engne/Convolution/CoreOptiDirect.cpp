#include "CoreArpl.h"
#include "CoreButl.h"
#include "CoreOpti.h"
#include "SimdInterface.h"

#include <algorithm>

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

template <int samples, auto step>
class DirectKernel final : public Kernel {
public:
    std::optional<long> init(const CoreFflc& section) override
    {
        rings.init(section);
        return rings.taps;
    }
    void clear(bool) override { rings.clear(); }

    void process(const CoreFfxt& call) override
    {
        if (rings.taps == 0) {
            CoreButl::setp0(call.frames, call.output.left);
            CoreButl::setp0(call.frames, call.output.right);
            return;
        }
        for (long frame = 0; frame < call.frames;) {
            const Stereo in = call.input + frame, out = call.output + frame;
            const bool fits = samples == 1 || (frame + samples <= call.frames && evenPlace());
            if (fits)
                step(in, out, call.response, rings);
            else
                eachChannel<asmbridge_cnvm4>(in, out, call.response, rings);
            const int moved = fits ? samples : 1;
            rings.advance(moved);
            frame += moved;
        }
    }

private:
    bool evenPlace() const { return rings.taps % 2 == 0 && rings.position % 2 == 0; }

    Rings rings;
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
    return make<DirectKernel<1, eachChannel<asmbridge_cnvm4>>>();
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
