#include "CoreArpl.h"
#include "CoreButl.h"
#include "CoreFrtf.h"
#include "CoreOpti.h"
#include "SimdInterface.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

// Rings with the sums for later output of both channels. SimdInterface.h describes their layout.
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

// eachChannel and bothChannels convolve the next sample, twoSamples the next two.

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

template <auto convolve>
void bothChannels(Stereo in, Stereo out, Stereo response, Rings& rings)
{
    convolve(in.left, in.right, out.left, out.right, response.left, response.right, rings.sums[0].data(),
             rings.sums[1].data(), rings.taps, rings.position, nullptr);
}

template <auto convolve>
void twoSamples(Stereo in, Stereo out, Stereo response, Rings& rings)
{
    for (int channel : {0, 1})
        convolve(in[channel], out[channel], response[channel], rings.sums[channel].data(), rings.taps,
                 rings.position);
}

void accumulatePlainly(long taps, long position, const double* input, const double* response, double* ring)
{
    double* sums = ring + position;
    double* mirror = sums - taps;
    for (long tap = 0; tap < taps; ++tap)
        mirror[tap] = sums[tap] += *input * response[tap];
}

template <int samples, auto convolve>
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
                convolve(in, out, call.response, rings);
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

// Kernel of the default direct algorithm. Convolves short pieces of sound directly, and longer ones with
// FFTs. For a very short piece, a call computes only its own output, and collects the input. The effect of
// the collected samples on later output is computed for all of them together.
class PieceKernel final : public Kernel {
public:
    std::optional<long> init(const CoreFflc& section) override
    {
        taps = std::max(section.firstLength, 0L);
        if (taps == 0)
            return 0;
        points = CoreButl::getp2(taps + leastPiece - 1);
        transform.init_(points);
        longestPiece = points - taps + 1;
        const long sums = taps + std::max(longestPiece, longestDirect) + margin;
        for (Response& response : responses) {
            response.samples.init_(section.pool, CorePool::doubles, longestDirect + sums, "CNV0");
            response.spectrum.init_(section.pool, CorePool::doubles, points, "CNV0");
        }
        for (Channel& channel : channels)
            channel.sums.init_(section.pool, CorePool::doubles, taps + sums, "CNV0");
        work.init_(section.pool, CorePool::doubles, points, "CNV0");
        return taps;
    }
    void clear(bool) override
    {
        for (Channel& channel : channels)
            std::ranges::fill(channel.sums, 0.0);
        next = collected = 0;
    }

    void process(const CoreFfxt& call) override
    {
        if (taps > 0 && (std::exchange(*call.responseChanged, false) || std::exchange(fresh, false)))
            take(call.response);
        for (long frame = 0; frame < call.frames;) {
            const long count = std::min(call.frames - frame, longestPiece);
            const Stereo in = call.input + frame, out = call.output + frame;
            if (taps == 0)
                silence(out, count);
            else if (count < fewest)
                hearOneByOne(in, out, count);
            else
                hear(in, out, count);
            frame += count;
        }
    }

private:
    static constexpr long leastPiece = 64;        // each transform has room for at least this many frames
    static constexpr long longestDirect = 256;    // longest piece that is convolved directly, in frames
    static constexpr long margin = 64;            // extra samples that asmbridge_cnvmp needs
    // Pieces shorter than `fewest` frames are collected until there are `most` frames.
    static constexpr long fewest = 8, most = 16;

    struct Response {
        CoreArpl<double> samples;    // `longestDirect` zeros, followed by the response
        CoreArpl<double> spectrum;
        long first = 0, last = 0;    // range of the taps without the zeros at both ends

        double* taps() const { return samples.begin() + longestDirect; }
        void take(const double* from, long count)
        {
            std::copy_n(from, count, taps());
            for (first = 0; first < count && from[first] == 0;)
                ++first;
            for (last = count; last > first && from[last - 1] == 0;)
                --last;
        }
        void add(const double* in, long count, double* sums) const
        {
            if (first < last)
                asmbridge_cnvmp(last - first, count, in, taps() + first, sums + first);
        }
    };
    struct Channel {
        CoreArpl<double> sums;    // future output; makeRoom moves it to the start of the array
        double collected[most] = {};
    };

    void take(Stereo response)
    {
        settle();
        alike =
            response.sides() == 1 || std::memcmp(response.left, response.right, taps * sizeof(double)) == 0;
        for (int channel = 0; channel < different(); ++channel)
            responses[channel].take(response[channel], taps);
        hasSpectra = false;
    }
    int different() const { return alike ? 1 : 2; }
    const Response& responseOf(int channel) const { return responses[alike ? 0 : channel]; }

    void silence(Stereo out, long count)
    {
        for (int channel : {0, 1})
            std::fill_n(out[channel], count, 0.0);
    }

    void hear(Stereo in, Stereo out, long count)
    {
        settle();
        makeRoom();
        const bool direct = isDirect(count);
        if (!direct && !std::exchange(hasSpectra, true))
            for (int channel = 0; channel < different(); ++channel)
                analyse(responses[channel].taps(), taps, responses[channel].spectrum.data());
        for (int side : {0, 1}) {
            Channel& channel = channels[side];
            double* const sums = &channel.sums[next];
            if (!std::all_of(in[side], in[side] + count, [](double sample) { return sample == 0; })) {
                if (direct)
                    responseOf(side).add(in[side], count, sums);
                else
                    addSpectra(in[side], count, responseOf(side).spectrum.data(), sums);
            }
            std::copy_n(sums, count, out[side]);
        }
        next += count;
    }

    // Returns whether a direct sum takes less time than the transforms. A new response needs one more
    // transform. The factor 1.7 suits every instruction set.
    bool isDirect(long count) const
    {
        const double transforms = hasSpectra ? 2 : 3;
        return count <= longestDirect &&
               static_cast<double>(count * (taps + count)) <
                   1.7 * transforms * static_cast<double>(points * CoreButl::geto2(points));
    }
    void analyse(const double* samples, long count, double* spectrum) const
    {
        CoreButl::movp0(points, count, spectrum, samples);
        transform.forward(spectrum);
    }
    void addSpectra(const double* in, long count, const double* response, double* sums)
    {
        analyse(in, count, work.data());
        ampf_(work.data(), response, work.data(), static_cast<int>(points));
        transform.inverse(work.data());
        aafi_(work.data(), sums, static_cast<int>(taps + count - 1));
    }

    void hearOneByOne(Stereo in, Stereo out, long count)
    {
        for (long frame = 0; frame < count; ++frame) {
            if (collected == 0)
                makeRoom();
            for (int side : {0, 1}) {
                Channel& channel = channels[side];
                const double* const response = responseOf(side).taps() + collected;
                channel.collected[collected] = in[side][frame];
                double sum = channel.sums[next + collected];
                for (long i = 0; i <= collected; ++i)
                    sum += channel.collected[i] * response[-i];
                out[side][frame] = sum;
            }
            if (++collected == most)
                settle();
        }
    }
    void settle()    // adds the effect of the collected samples on later output to the sums
    {
        if (collected == 0)
            return;
        for (int side : {0, 1})
            responseOf(side).add(channels[side].collected, collected, &channels[side].sums[next]);
        next += std::exchange(collected, 0);
    }

    void makeRoom()
    {
        if (next <= taps)
            return;
        for (Channel& channel : channels)    // moves the sums to the start, followed by zeros
            std::fill_n(std::copy_n(channel.sums.begin() + next, taps, channel.sums.begin()), next, 0.0);
        next = 0;
    }

    long taps = 0;
    long points = 0;          // size of the transforms
    long longestPiece = 0;    // longest piece that a transform can take, in frames
    CoreFrtf transform;
    Response responses[2];
    bool alike = false;    // whether both channels use the first response
    Channel channels[2];
    CoreArpl<double> work;
    long next = 0;              // where in Channel::sums the output for the first collected frame is
    long collected = 0;         // number of collected frames, less than `most`
    bool hasSpectra = false;    // whether the spectra of the present response are computed
    bool fresh = true;          // true until the kernel has received its first response
};

// Convolves with a single sample of the response: a gain, and a delay by the sample's position.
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
    return make<PieceKernel>();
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
