#include "SoxrResampler.h"

#include <algorithm>
#include <new>

namespace {

soxr_t createConverter(int inputs, int outputs, double transitionPercent)
{
    const soxr_io_spec_t doubles = soxr_io_spec(SOXR_FLOAT64_I, SOXR_FLOAT64_I);
    soxr_quality_spec_t quality = soxr_quality_spec(SOXR_VHQ, SOXR_LINEAR_PHASE);
    quality.precision = 30;    // bits: enough to attenuate aliases by 180 dB
    quality.passband_end = 1 - transitionPercent / 100;
    quality.stopband_begin = 1;
    soxr_runtime_spec_t runtime = soxr_runtime_spec(1);
    runtime.log2_min_dft_size = runtime.log2_large_dft_size = 8;    // small FFTs keep output bursts short

    soxr_error_t error = nullptr;
    const soxr_t converter = soxr_create(inputs, outputs, 1, &error, &doubles, &quality, &runtime);
    if (!converter || error) {
        soxr_delete(converter);
        throw std::bad_alloc();
    }
    return converter;
}

}

SoxrResampler::SoxrResampler(double inRate, double outRate, int block, double transitionPercent)
    : ResamplerBase(inRate, outRate, block),
      converter(createConverter(inputs, outputs, transitionPercent), soxr_delete), inputBuffer(8 * blockSize),
      outputBuffer(outputsFor(8 * blockSize) + 1)
{
    runAhead();
    clear();
}

void SoxrResampler::runAhead()
{
    // Feeds single samples. `convert` increases `delay` whenever an output sample isn't ready in time, until
    // `delay` covers the longest gap.
    for (std::int64_t fed = 0; fed < 64 + 8 * delay * inputs / outputs; ++fed)
        convert(1);

    // Later gaps can be up to a thirtieth longer. So the converter gets more input here, and keeps the output
    // as a reserve.
    for (std::int64_t reserve = 0; reserve * 30 < delay; reserve += outputs) {
        for (int input = 0; input < inputs; ++input)
            soxr_process(converter.get(), inputBuffer.data(), 1, nullptr, outputBuffer.data(), 0, nullptr);
        delay += outputs;
    }
}

int SoxrResampler::process(float* samples, int count)
{
    std::copy_n(samples, count, inputBuffer.begin());
    const int made = convert(count);
    std::transform(outputBuffer.begin(), outputBuffer.begin() + made, samples,
                   [](double sample) { return static_cast<float>(sample); });
    return made;
}

int SoxrResampler::convert(int count)
{
    due += static_cast<std::int64_t>(count) * outputs;
    const auto wanted = static_cast<std::size_t>(due / inputs);
    due %= inputs;

    std::size_t made = 0;
    soxr_process(converter.get(), inputBuffer.data(), count, nullptr, outputBuffer.data(), wanted, &made);
    std::fill(outputBuffer.begin() + made, outputBuffer.begin() + wanted, 0.0);
    delay += wanted - made;
    return static_cast<int>(wanted);
}

int SoxrResampler::getLatencySamples()
{
    clear();
    return static_cast<int>(((delay + 1) * inputs - 1) / outputs);
}

void SoxrResampler::clear()
{
    // Replaces all sound in the converter by silence. `inputBuffer` is longer than any caller's blocks, so
    // that the converter's own buffers never have to grow later.
    std::ranges::fill(inputBuffer, 0.0);
    std::int64_t silent = 0;
    while (silent <= 2 * delay)
        silent += convert(static_cast<int>(inputBuffer.size()));
}
