#pragma once

#include "CoreArpl.h"
#include "CoreButl.h"
#include "Kernel.h"

#include <algorithm>

// A kernel that convolves in the frequency domain. Each call processes `longestCall` samples; shorter input
// is padded with zeros. The response is cut into equal partitions. The product of the input and partition k
// belongs to the output k calls later, and is kept in a ring of sums until then.
//
// `Spectra` does the arithmetic, on the CPU or the GPU. It has the type Value, the member stride (number of
// values in a spectrum), and
//     init(section, points, partitions) -> bool
//     Value* analyse(samples, count)          the spectrum of samples, padded with zeros
//     void load(channel, samples, length, partitionLength)
//     Value* response(channel, partition), * sum(channel, partition)
//     void multiplyAdd(a, b, sum)
//     void addSamples(spectrum, to)           transforms back, and adds the samples to `to`
//     void clear(responsesToo)
template <class Spectra>
class PartitionedKernel : public Kernel {
public:
    std::optional<long> init(const CoreFflc& section) override
    {
        return plan(section, section.longestCall, CoreButl::getp2(2 * section.longestCall - 1));
    }

    void process(const CoreFfxt& call) override
    {
        if (fresh || *call.responseChanged) {
            loadResponses(call);
            fresh = *call.responseChanged = false;
        }
        for (int channel : {0, 1}) {
            const auto* input = spectra.analyse(call.input[channel], call.frames);
            for (long partition = 0; partition < partitions; ++partition)
                spectra.multiplyAdd(input, spectra.response(responseOf(call, channel), partition),
                                    spectra.sum(channel, (due + partition) % partitions));

            auto* ready = spectra.sum(channel, due);
            if (isHeard(call, channel, ready))
                putOut(channel, ready, call.output[channel], call.frames);
            else
                CoreButl::setp0(call.frames, call.output[channel]);
            std::fill_n(ready, spectra.stride, 0);
        }
        due = (due + 1) % partitions;
    }

    void clear(bool responsesToo) override
    {
        spectra.clear(responsesToo);
        for (auto& channel : tail)
            std::ranges::fill(channel, 0.0);
    }

protected:
    std::optional<long> plan(const CoreFflc& section, long partition, long transform)
    {
        longestCall = section.longestCall;
        points = transform;
        responseLength = section.secondLength;
        partitionLength = partition;
        partitions = std::max(1L, (responseLength + partition - 1) / partition);
        for (auto& channel : tail)
            channel.init_(section.pool, CorePool::doubles, points, "CNV0");
        if (!spectra.init(section, points, partitions))
            return std::nullopt;
        return points;
    }

    virtual void loadResponses(const CoreFfxt& call)
    {
        for (int channel : {0, 1})
            spectra.load(channel, call.response[channel], responseLength, partitionLength);
    }
    virtual int responseOf(const CoreFfxt&, int channel) const { return channel; }
    // Returns whether this kernel puts out the sound of the spectrum. In a group (see GroupRole), only the
    // last kernel does. For this kernel, the call first adds the other kernels' spectra to the spectrum.
    virtual bool isHeard(const CoreFfxt&, int /*channel*/, typename Spectra::Value*) { return true; }

    Spectra spectra;
    long points = 0;
    long responseLength = 0;
    long partitionLength = 0;

private:
    void putOut(int channel, typename Spectra::Value* spectrum, double* output, long frames)
    {
        double* sums = tail[channel].data();
        spectra.addSamples(spectrum, sums);
        std::copy_n(sums, frames, output);
        std::fill(std::copy(sums + longestCall, sums + points, sums), sums + points, 0.0);
    }

    long longestCall = 0;
    long partitions = 0;
    long due = 0;                // index of the sum of spectra that the current call completes
    CoreArpl<double> tail[2];    // output of earlier calls that is still to be played
    bool fresh = true;
};
